/*
 * Turns the console's stored settings into a start configuration, and a configuration into the
 * driver's record. Reading ends with the check, and the check is a trial translation whose record
 * is thrown away, so settings pass exactly if they can be translated.
 */
#include "net/apctl/settings.h"

#include "base/text.h"
#include "net/porting/registry.h"
#include "system/regmgr/settings.h"

namespace net::apctl {

int32_t _kro_net_apctl_get_setting(KroNetApctlStartConf* conf) {
  *conf = {};
  // These two aren't read from the settings: a run from stored settings uses these fixed values.
  conf->security = KRO_NET_WIFI_SECURITY_WPA2_AES;
  conf->dhcp_server = 1;
  SettingsReader read;
  read.Text(setting::kAccessPointSsid, conf->ssid);
  read.Text(setting::kAccessPointKey, conf->key);
  conf->channel = static_cast<uint8_t>(read.Integer(setting::kAccessPointChannel));
  // A failed read has to end the call here, or the check would judge a partly filled configuration
  // and blame the wrong setting.
  if (read.result() != 0) return read.result();
  const int32_t error = _kro_net_apctl_check_ssid_and_wifi_security(*conf);
  if (error == 0) return 0;
  // Security is fixed above, so an error other than the empty name is logged against the key.
  const bool no_name = error == KRO_NET_APCTL_ERROR_EMPTY_SSID;
  return RefuseSetting("Access-point control", "the setting",
                       no_name ? setting::kAccessPointSsid : setting::kAccessPointKey, error);
}

int32_t _kro_net_apctl_get_ap_flag(int32_t* enabled) {
  return ReadBothSwitches(setting::kAccessPointEnabled, setting::kAccessPointInStandby, enabled);
}

int32_t _kro_net_apctl_check_ssid_and_wifi_security(const KroNetApctlStartConf& conf) {
  platform::WifiAccessPointSettings unused;
  return _kro_net_apctl_set_wifi_setting(conf, &unused);
}

int32_t _kro_net_apctl_set_wifi_setting(const KroNetApctlStartConf& conf,
                                        platform::WifiAccessPointSettings* settings) {
  constexpr KeyErrors kErrors = {KRO_NET_APCTL_ERROR_SECURITY, KRO_NET_APCTL_ERROR_KEY_LENGTH,
                                 KRO_NET_APCTL_ERROR_KEY_CHARACTER};
  *settings = {};
  settings->description.name = platform::WifiName::Of(base::FieldText(conf.ssid));
  settings->description.channel = conf.channel;
  if (settings->description.name.size == 0) return KRO_NET_APCTL_ERROR_EMPTY_SSID;
  if (conf.security == KRO_NET_WIFI_SECURITY_WPA_ANY) return KRO_NET_APCTL_ERROR_SECURITY;

  platform::WifiCredentials& credentials = settings->credentials;
  const int32_t result =
      MakeCredentials(conf.security, base::FieldText(conf.key), kErrors, &credentials);
  // Relies on the order of the security constants: WPA2_TKIP and those above it replace the choice
  // of MakeCredentials with WPA2.
  if (conf.security >= KRO_NET_WIFI_SECURITY_WPA2_TKIP) credentials.security = credentials.kWpa2;
  return result;
}

}  // namespace net::apctl
