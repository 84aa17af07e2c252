// How a Wi-Fi network is protected: the kinds, their keys, and which kind a network announces.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/net/wifi_records.h"

enum KroNetWifiSecurity : int32_t {
  KRO_NET_WIFI_SECURITY_NONE = 0,
  KRO_NET_WIFI_SECURITY_WEP = 1,
  KRO_NET_WIFI_SECURITY_WPA_ANY = 2,  // any of the next four; only in settings of a connection
  KRO_NET_WIFI_SECURITY_WPA_TKIP = 3,
  KRO_NET_WIFI_SECURITY_WPA_AES = 4,
  KRO_NET_WIFI_SECURITY_WPA2_TKIP = 5,
  KRO_NET_WIFI_SECURITY_WPA2_AES = 6,
  KRO_NET_WIFI_SECURITY_UNSUPPORTED = 7,  // what a network announces; never in settings
};

namespace net {

// The codes with which a library refuses a key.
struct KeyErrors {
  int32_t security;
  int32_t length;
  int32_t character;
};

// Checks a key, and writes it in the form that the driver takes. `security` is a
// KroNetWifiSecurity; every kind of WPA becomes WifiCredentials::kWpa. Returns 0, or one of
// `errors`.
//
// A WEP key has 5 or 13 printable characters, or 10 or 26 hex digits. A WPA key has 8 to 63
// printable characters, or 64 hex digits.
int32_t MakeCredentials(int32_t security, std::string_view key, const KeyErrors& errors,
                        platform::WifiCredentials* credentials);

// Returns how a network is protected, according to what it announces in a scan.
KroNetWifiSecurity SecurityOf(const platform::WifiDescription& network);

}  // namespace net
