// Where the settings of a connection come from, and what makes them valid. Only the files of this
// folder use it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "net/libnet/address.h"
#include "net/netctl/connect_conf.h"
#include "net/netctl/netctl_error.h"

namespace net::ctl {

constexpr uint32_t kLargestMtu = 1500;

constexpr KeyErrors kKeyErrors = {KRO_NET_CTL_ERROR_SECURITY, KRO_NET_CTL_ERROR_KEY_LENGTH,
                                  KRO_NET_CTL_ERROR_KEY_CHARACTER};

// Of the four AOSS entries.
constexpr KroNetWifiSecurity kAossSecurity[] = {
    KRO_NET_WIFI_SECURITY_WEP, KRO_NET_WIFI_SECURITY_WEP, KRO_NET_WIFI_SECURITY_WPA_TKIP,
    KRO_NET_WIFI_SECURITY_WPA_AES};

inline bool UsesAoss(const KroNetCtlConnectConf& conf) {
  return conf.device == KRO_NET_CTL_DEVICE_WIFI && conf.wifi_mode == KRO_NET_CTL_WIFI_AOSS;
}

// 0 or the registry's first error.
int32_t _kro_net_ctl_get_setting_registry(KroNetCtlConnectConf* conf);
int32_t _kro_net_ctl_get_net_flag_registry(int32_t* enabled);

// 0 or the first thing that is wrong, which the log names by its setting.
int32_t _kro_net_ctl_check_setting(const KroNetCtlConnectConf& conf);

// The address in one of the settings' fields, if it holds one.
std::optional<KroNetInAddr> AddressIn(std::span<const char, KRO_NET_INET_ADDRSTRLEN> field);

}  // namespace net::ctl
