// The Wi-Fi networks in range, from the device's file "access_points", whose form stands in
// device_control.h. Only the files of this folder use it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

// By the number that the system gives them.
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

// Lines that have another form are left out.
std::vector<WifiNetwork> NetworksInRange();

}  // namespace platform
