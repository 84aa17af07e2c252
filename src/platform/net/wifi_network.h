// The Wi-Fi networks in range. They are listed in the device's file "access_points", whose format
// device_control.h describes. Only the files of this folder use this.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

// The numbers are the system's.
enum class WifiSecurity : uint8_t {
  kNone = 0,
  kWep = 1,
  kWpaTkip = 3,
  kWpaAes = 4,
  kWpa2Tkip = 5,
  kWpa2Aes = 6
};

struct WifiNetwork {
  std::string name;
  std::array<uint8_t, 6> address;
  uint8_t channel;
  int16_t signal;  // dBm
  WifiSecurity security;
  std::string key;
};

// Reads the file. Malformed lines are left out.
std::vector<WifiNetwork> NetworksInRange();

}  // namespace platform
