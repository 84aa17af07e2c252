#include "net/netctl/settings.h"

#include <algorithm>

#include "base/text.h"
#include "net/porting/registry.h"
#include "system/regmgr/settings.h"

namespace net::ctl {
namespace {

using namespace setting;

// The registry has less room for a WEP key than the settings' field.
constexpr size_t kWepKeySize = 27;

void ReadWifiNetwork(SettingsReader& read, KroNetCtlConnectConf& conf) {
  read.Text(kWifiSsid, conf.ssid);
  conf.security = read.Integer(kWifiSecurity);
  if (conf.security == KRO_NET_WIFI_SECURITY_WEP) read.Text(kWifiKeyWep, {conf.key, kWepKeySize});
  if (conf.security == KRO_NET_WIFI_SECURITY_WPA_ANY) read.Text(kWifiKeyWpa, conf.key);
}

void ReadAossEntries(SettingsReader& read, KroNetCtlConnectConf& conf) {
  read.Text(kAoss1Ssid, conf.aoss[0].ssid);
  read.Text(kAoss1Key, {conf.aoss[0].key, kWepKeySize});
  read.Text(kAoss2Ssid, conf.aoss[1].ssid);
  read.Text(kAoss2Key, {conf.aoss[1].key, kWepKeySize});
  read.Text(kAoss3Ssid, conf.aoss[2].ssid);
  read.Text(kAoss3Key, conf.aoss[2].key);
  read.Text(kAoss4Ssid, conf.aoss[3].ssid);
  read.Text(kAoss4Key, conf.aoss[3].key);
}

// The registry has these once for each device.
void ReadAddresses(SettingsReader& read, KroNetCtlConnectConf& conf) {
  const bool wifi = conf.device == KRO_NET_CTL_DEVICE_WIFI;
  conf.mtu = read.Integer(wifi ? kWifiMtu : kEthernetMtu);
  conf.ip_method = read.Integer(wifi ? kWifiIpMethod : kEthernetIpMethod);
  read.Text(wifi ? kWifiDhcpHostName : kEthernetDhcpHostName, conf.dhcp_host_name);
  read.Text(wifi ? kWifiPppoeUser : kEthernetPppoeUser, conf.pppoe_user);
  read.Text(wifi ? kWifiPppoePassword : kEthernetPppoePassword, conf.pppoe_password);
  read.Text(wifi ? kWifiAddress : kEthernetAddress, conf.address);
  read.Text(wifi ? kWifiNetmask : kEthernetNetmask, conf.netmask);
  read.Text(wifi ? kWifiDefaultRoute : kEthernetDefaultRoute, conf.default_route);
  conf.dns_mode = read.Integer(wifi ? kWifiDnsMode : kEthernetDnsMode);
  read.Text(wifi ? kWifiPrimaryDns : kEthernetPrimaryDns, conf.primary_dns);
  read.Text(wifi ? kWifiSecondaryDns : kEthernetSecondaryDns, conf.secondary_dns);
  conf.proxy_enabled = read.Integer(wifi ? kWifiProxyEnabled : kEthernetProxyEnabled);
  read.Text(wifi ? kWifiProxyServer : kEthernetProxyServer, conf.proxy_server);
  conf.proxy_port = read.Integer(wifi ? kWifiProxyPort : kEthernetProxyPort);
}

WrongSetting WrongWifiNetwork(const KroNetCtlConnectConf& conf, int32_t error) {
  if (error == KRO_NET_CTL_ERROR_EMPTY_SSID) return {kWifiSsid, error};
  if (error == KRO_NET_CTL_ERROR_SECURITY) return {kWifiSecurity, error};
  return {conf.security == KRO_NET_WIFI_SECURITY_WEP ? kWifiKeyWep : kWifiKeyWpa, error};
}

int32_t _kro_net_ctl_check_ssid_and_wifi_security(std::span<const char> ssid, int32_t security,
                                                  std::span<const char> key, bool may_be_empty) {
  if (base::FieldText(ssid).empty()) return may_be_empty ? 0 : KRO_NET_CTL_ERROR_EMPTY_SSID;
  platform::WifiCredentials unused;
  return MakeCredentials(security, base::FieldText(key), kKeyErrors, &unused);
}

WrongSetting CheckDevice(const KroNetCtlConnectConf& conf) {
  if (conf.device == KRO_NET_CTL_DEVICE_ETHERNET) return {};
  if (conf.device != KRO_NET_CTL_DEVICE_WIFI) {
    return {kNetworkDevice, KRO_NET_CTL_ERROR_DEVICE};
  }
  if (!UsesAoss(conf)) {
    const int32_t result =
        _kro_net_ctl_check_ssid_and_wifi_security(conf.ssid, conf.security, conf.key, false);
    return result == 0 ? WrongSetting() : WrongWifiNetwork(conf, result);
  }
  constexpr uint32_t kKeys[] = {kAoss1Key, kAoss2Key, kAoss3Key, kAoss4Key};
  for (size_t i = 0; i < std::size(conf.aoss); ++i) {
    const int32_t result = _kro_net_ctl_check_ssid_and_wifi_security(
        conf.aoss[i].ssid, kAossSecurity[i], conf.aoss[i].key, true);
    if (result != 0) return {kKeys[i], result};
  }
  return {};
}

WrongSetting CheckIpMethod(const KroNetCtlConnectConf& conf, bool wifi) {
  switch (conf.ip_method) {
    case KRO_NET_CTL_IP_DHCP:
    case KRO_NET_CTL_IP_PPPOE:
      return {};
    case KRO_NET_CTL_IP_STATIC:
      if (!AddressIn(conf.address)) {
        return {wifi ? kWifiAddress : kEthernetAddress, KRO_NET_CTL_ERROR_ADDRESS};
      }
      if (!AddressIn(conf.netmask)) {
        return {wifi ? kWifiNetmask : kEthernetNetmask, KRO_NET_CTL_ERROR_ADDRESS};
      }
      return {};
    default:
      return {wifi ? kWifiIpMethod : kEthernetIpMethod, KRO_NET_CTL_ERROR_IP_METHOD};
  }
}

bool IsZeroOrOne(int32_t value) { return value == 0 || value == 1; }

}  // namespace

int32_t _kro_net_ctl_get_setting_registry(KroNetCtlConnectConf* conf) {
  *conf = {};
  SettingsReader read;
  conf->wifi_mode = read.Integer(kWifiMode);
  conf->device = read.Integer(kNetworkDevice);
  if (conf->wifi_mode == KRO_NET_CTL_WIFI_MANUAL) ReadWifiNetwork(read, *conf);
  if (conf->wifi_mode == KRO_NET_CTL_WIFI_AOSS) ReadAossEntries(read, *conf);
  ReadAddresses(read, *conf);
  return read.result();
}

int32_t _kro_net_ctl_get_net_flag_registry(int32_t* enabled) {
  return ReadBothSwitches(kNetworkEnabled, kNetworkInStandby, enabled);
}

WrongSetting _kro_net_ctl_check_setting(const KroNetCtlConnectConf& conf) {
  if (const WrongSetting wrong = CheckDevice(conf); wrong.error != 0) return wrong;
  const bool wifi = conf.device == KRO_NET_CTL_DEVICE_WIFI;
  if (conf.mtu > kLargestMtu) {
    return {wifi ? kWifiMtu : kEthernetMtu, KRO_NET_CTL_ERROR_MTU};
  }
  if (const WrongSetting wrong = CheckIpMethod(conf, wifi); wrong.error != 0) return wrong;
  if (!IsZeroOrOne(conf.dns_mode)) {
    return {wifi ? kWifiDnsMode : kEthernetDnsMode, KRO_NET_CTL_ERROR_DNS_MODE};
  }
  if (!IsZeroOrOne(conf.proxy_enabled)) {
    return {wifi ? kWifiProxyEnabled : kEthernetProxyEnabled, KRO_NET_CTL_ERROR_PROXY_FLAG};
  }
  return {};
}

std::optional<KroNetInAddr> AddressIn(std::span<const char, KRO_NET_INET_ADDRSTRLEN> field) {
  char text[KRO_NET_INET_ADDRSTRLEN + 1] = {};
  std::ranges::copy(field, text);
  KroNetInAddr address = 0;
  if (kroNetInetPton(KRO_NET_AF_INET, text, &address) != 1) return std::nullopt;
  return address;
}

}  // namespace net::ctl
