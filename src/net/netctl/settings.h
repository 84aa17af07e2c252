// Reads and checks the settings of a connection. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "net/libnet/address.h"
#include "net/netctl/connect_conf.h"
#include "net/netctl/netctl_error.h"

namespace net::ctl {

constexpr uint32_t kLargestMtu = 1500;

// The codes with which network control refuses a key.
constexpr KeyErrors kKeyErrors = {KRO_NET_CTL_ERROR_SECURITY, KRO_NET_CTL_ERROR_KEY_LENGTH,
                                  KRO_NET_CTL_ERROR_KEY_CHARACTER};

// How the networks of the four AOSS entries are protected.
constexpr KroNetWifiSecurity kAossSecurity[] = {
    KRO_NET_WIFI_SECURITY_WEP, KRO_NET_WIFI_SECURITY_WEP, KRO_NET_WIFI_SECURITY_WPA_TKIP,
    KRO_NET_WIFI_SECURITY_WPA_AES};

inline bool UsesAoss(const KroNetCtlConnectConf& conf) {
  return conf.device == KRO_NET_CTL_DEVICE_WIFI && conf.wifi_mode == KRO_NET_CTL_WIFI_AOSS;
}

// Reads the console's settings. Returns 0, or the error of the first setting that can't be read.
int32_t _kro_net_ctl_get_setting_registry(KroNetCtlConnectConf* conf);
// Sets `enabled` to 1 if the settings allow the network and also allow it in standby, and otherwise
// to 0.
int32_t _kro_net_ctl_get_net_flag_registry(int32_t* enabled);

struct WrongSetting {
  uint32_t id = 0;
  int32_t error = 0;  // 0 if no setting is wrong
};
// Returns the first setting that is wrong. The settings may be the console's or a caller's.
WrongSetting _kro_net_ctl_check_setting(const KroNetCtlConnectConf& conf);

// Reads the address in a field of the settings. Returns nothing if the field has no address.
std::optional<KroNetInAddr> AddressIn(std::span<const char, KRO_NET_INET_ADDRSTRLEN> field);

}  // namespace net::ctl
