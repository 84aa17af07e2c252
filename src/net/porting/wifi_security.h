// How a Wi-Fi network is protected: the kinds, their keys, and which kind a network announces.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/net/wifi_records.h"

enum KroNetWifiSecurity : int32_t {
  KRO_NET_WIFI_SECURITY_NONE = 0,
  KRO_NET_WIFI_SECURITY_WEP = 1,
  KRO_NET_WIFI_SECURITY_WPA_ANY = 2,  // only in the settings of a connection: any of the next four
  KRO_NET_WIFI_SECURITY_WPA_TKIP = 3,
  KRO_NET_WIFI_SECURITY_WPA_AES = 4,
  KRO_NET_WIFI_SECURITY_WPA2_TKIP = 5,
  KRO_NET_WIFI_SECURITY_WPA2_AES = 6,
  KRO_NET_WIFI_SECURITY_UNSUPPORTED = 7,  // only of a network
};

namespace net {

// The codes by which a library refuses a key.
struct KeyErrors {
  int32_t security;
  int32_t length;
  int32_t character;
};

// Checks a key and puts it into the driver's form, with kWpa for every kind of WPA. A WEP key is 5
// or 13 printable characters, or 10 or 26 hex digits; a WPA key 8 to 63 characters, or 64 digits.
int32_t MakeCredentials(int32_t security, std::string_view key, const KeyErrors& errors,
                        platform::WifiCredentials* credentials);

KroNetWifiSecurity SecurityOf(const platform::WifiDescription& network);

}  // namespace net
