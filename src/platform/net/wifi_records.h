// The records in requests to the Wi-Fi driver and in its answers (device_control.h). Numbers are
// little-endian, and fields that a request doesn't use are 0.
//
// Each request begins with `sizes`: first its own size, then how many bytes the driver may write
// back.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/text.h"

namespace platform {

struct WifiName {
  uint32_t size;
  char characters[32];

  // Creates a name from the first 32 characters of `text`.
  static WifiName Of(std::string_view text) {
    WifiName name = {static_cast<uint32_t>(std::min(text.size(), sizeof characters)), {}};
    base::CopyPadded(name.characters, text);
    return name;
  }
  std::string_view text() const { return {characters, std::min<size_t>(size, sizeof characters)}; }
};

// What a network announces about its protection by WPA or by WPA2.
struct WifiProtection {
  enum Cipher : uint8_t { kWep = 0x03, kTkip = 0x04, kAes = 0x08 };
  static constexpr uint8_t kSharedKey = 0x02;

  uint32_t present;  // 1 if the network announces it
  uint8_t group_ciphers;
  uint8_t ciphers;
  uint8_t authentication;
  uint8_t reserved[5];
};

// Describes a network. A scan answers with a list of these, a join with a single one, and the
// settings of an access point end with one.
struct WifiDescription {
  static constexpr uint8_t kAccessPoint = 1;  // for `kind`
  static constexpr uint16_t kPrivacy = 0x10;  // for `capabilities`

  uint16_t size;           // in a scan, the distance to the next entry
  uint16_t elements_size;  // size of the information elements that follow this record
  WifiName name;
  uint8_t address[6];
  uint8_t channel;
  uint8_t kind;
  uint16_t capabilities;
  int16_t signal;  // dBm
  uint16_t driver_value;
  uint8_t reserved0[38];
  WifiProtection wpa;
  WifiProtection wpa2;
  uint8_t reserved1[16];
};
static_assert(sizeof(WifiDescription) == 132 && offsetof(WifiDescription, capabilities) == 48 &&
              offsetof(WifiDescription, wpa) == 92 && offsetof(WifiDescription, wpa2) == 104);

struct WifiCredentials {
  enum Authentication : uint32_t { kOpenSystem = 0, kSharedKey = 1 };
  // In a join, kWpa stands for WPA2 as well.
  enum Security : uint32_t { kNone = 0, kWep = 1, kWpa = 2, kWpa2 = 4 };
  enum WepKeyKind : uint32_t { kFiveBytes = 1, kThirteenBytes = 2 };
  enum WpaKeyForm : uint8_t { kPassphrase = 1, kRaw = 2 };

  uint32_t authentication;
  uint32_t security;
  uint32_t wep_key_kind;
  uint32_t reserved;
  char wep_keys[4][13];
  char wpa_key[63];  // a raw one has 32 bytes
  uint8_t wpa_key_form;
};
static_assert(sizeof(WifiCredentials) == 132);

constexpr size_t kMostWifiElements = 1024;  // bytes in a block of information elements

// A request ends with its last information element.
struct WifiJoinRequest {
  uint32_t sizes[2];
  uint32_t blocks;  // bit 0 is set if there is a first block of elements, bit 1 for the second
  WifiName name;
  WifiCredentials credentials;
  uint8_t option;
  uint8_t reserved[3];
  uint32_t block_sizes[2];
  uint8_t elements[2 * kMostWifiElements];
};
static_assert(offsetof(WifiJoinRequest, option) == 180 &&
              offsetof(WifiJoinRequest, elements) == 192);

struct WifiScanRequest {
  enum Option : uint32_t { kWithElements = 0x1, kWithTiming = 0x2 };

  uint32_t sizes[2];
  uint32_t options;
  uint16_t driver_value0;
  uint8_t channels[14];
  uint8_t driver_value1;
  uint8_t name_count;  // 0 for all networks
  uint8_t reserved0[6];
  WifiName names[10];
  uint32_t reserved1;
  uint32_t driver_values[2];
  uint32_t timing[8];
  uint32_t elements_size;
  uint8_t elements[kMostWifiElements];
};
static_assert(offsetof(WifiScanRequest, names) == 36 && offsetof(WifiScanRequest, elements) == 444);

// The request that starts an access point. The caller puts the network's name and channel into
// `description` (channel 0 leaves the choice to the driver). The driver fills in the rest of
// `description`.
struct WifiAccessPointSettings {
  uint32_t sizes[2];
  uint32_t reserved;
  WifiCredentials credentials;
  WifiDescription description;
};
static_assert(sizeof(WifiAccessPointSettings) == 276);

struct WifiSignal {
  uint32_t sizes[2];
  uint8_t percent;
  int32_t dbm;
};
static_assert(sizeof(WifiSignal) == 16);

}  // namespace platform
