#include "net/porting/wifi_security.h"

#include <algorithm>

#include "base/hex.h"

namespace net {
namespace {

using platform::WifiCredentials;
using platform::WifiProtection;

bool _kro_net_set_str_key(char* key, std::string_view text) {
  std::ranges::copy(text, key);
  return std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; });
}

bool _kro_net_set_hex_key(char* key, std::string_view text) {
  return base::FromHex(text, base::AsWritableBytes({key, text.size() / 2}));
}

int32_t SetWepKey(std::string_view text, const KeyErrors& errors, WifiCredentials& credentials) {
  const bool in_digits = text.size() == 10 || text.size() == 26;
  const size_t size = in_digits ? text.size() / 2 : text.size();
  if (size != 5 && size != 13) return errors.length;
  credentials.security = WifiCredentials::kWep;
  credentials.wep_key_kind =
      size == 5 ? WifiCredentials::kFiveBytes : WifiCredentials::kThirteenBytes;
  const auto set_key = in_digits ? _kro_net_set_hex_key : _kro_net_set_str_key;
  for (char* key : credentials.wep_keys) {
    if (!set_key(key, text)) return errors.character;
  }
  return 0;
}

int32_t SetWpaKey(std::string_view text, const KeyErrors& errors, WifiCredentials& credentials) {
  if (text.size() < 8 || text.size() > 64) return errors.length;
  const bool in_digits = text.size() == 64;
  credentials.security = WifiCredentials::kWpa;
  credentials.wpa_key_form = in_digits ? WifiCredentials::kRaw : WifiCredentials::kPassphrase;
  const auto set_key = in_digits ? _kro_net_set_hex_key : _kro_net_set_str_key;
  return set_key(credentials.wpa_key, text) ? 0 : errors.character;
}

KroNetWifiSecurity SecurityOf(const WifiProtection& protection, KroNetWifiSecurity with_aes,
                              KroNetWifiSecurity with_tkip) {
  if ((protection.authentication & WifiProtection::kSharedKey) != 0) {
    if ((protection.ciphers & WifiProtection::kAes) != 0) return with_aes;
    if ((protection.ciphers & WifiProtection::kTkip) != 0) return with_tkip;
  }
  return (protection.group_ciphers & WifiProtection::kWep) != 0 ? KRO_NET_WIFI_SECURITY_WEP
                                                                : KRO_NET_WIFI_SECURITY_UNSUPPORTED;
}

}  // namespace

int32_t MakeCredentials(int32_t security, std::string_view key, const KeyErrors& errors,
                        WifiCredentials* credentials) {
  *credentials = {};
  if (security < 0 || security > KRO_NET_WIFI_SECURITY_WPA2_AES) return errors.security;
  if (security == KRO_NET_WIFI_SECURITY_NONE) return 0;
  return security == KRO_NET_WIFI_SECURITY_WEP ? SetWepKey(key, errors, *credentials)
                                               : SetWpaKey(key, errors, *credentials);
}

KroNetWifiSecurity SecurityOf(const platform::WifiDescription& network) {
  if ((network.capabilities & network.kPrivacy) == 0) return KRO_NET_WIFI_SECURITY_NONE;
  if (network.wpa2.present == 1) {
    return SecurityOf(network.wpa2, KRO_NET_WIFI_SECURITY_WPA2_AES,
                      KRO_NET_WIFI_SECURITY_WPA2_TKIP);
  }
  if (network.wpa.present == 1) {
    return SecurityOf(network.wpa, KRO_NET_WIFI_SECURITY_WPA_AES, KRO_NET_WIFI_SECURITY_WPA_TKIP);
  }
  return KRO_NET_WIFI_SECURITY_WEP;
}

}  // namespace net
