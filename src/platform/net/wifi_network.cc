/*
 * Turns the lines of the device's list into WifiNetwork records, in their order. NetworksInRange
 * opens the file on each call, so the next call sees an edit, and a file that can't be opened
 * gives an empty list.
 */
#include "platform/net/wifi_network.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iomanip>
#include <optional>
#include <sstream>
#include <string_view>
#include <utility>

#include "platform/device.h"

namespace platform {
namespace {

constexpr std::pair<std::string_view, WifiSecurity> kSecurities[] = {
    {"none", WifiSecurity::kNone},          {"wep", WifiSecurity::kWep},
    {"wpa", WifiSecurity::kWpaTkip},        {"wpa-aes", WifiSecurity::kWpaAes},
    {"wpa2-tkip", WifiSecurity::kWpa2Tkip}, {"wpa2", WifiSecurity::kWpa2Aes},
};

std::optional<WifiNetwork> Parse(const std::string& line) {
  std::istringstream words(line);
  WifiNetwork network = {};
  std::string address;
  std::string security;
  int channel = 0;
  // If 6 -50 wpa2 "my key" Home Net follows the address, the result has channel 6, -50 dBm,
  // kWpa2Aes, the key my key and the name Home Net.
  words >> address >> channel >> network.signal >> security;
  auto& bytes = network.address;
  if (sscanf(address.c_str(), "%2hhx:%2hhx:%2hhx:%2hhx:%2hhx:%2hhx", &bytes[0], &bytes[1],
             &bytes[2], &bytes[3], &bytes[4], &bytes[5]) != 6) {
    return std::nullopt;
  }
  network.channel = static_cast<uint8_t>(channel);

  const auto* const found =
      std::ranges::find_if(kSecurities, [&](const auto& entry) { return entry.first == security; });
  // A channel or signal that isn't a number ends here too: the stream has failed by then, so
  // `security` is still empty.
  if (found == std::end(kSecurities)) return std::nullopt;
  network.security = found->second;
  if (network.security != WifiSecurity::kNone) words >> std::quoted(network.key);
  // The name is the rest of the line, so it can contain spaces without quotes.
  std::getline(words >> std::ws, network.name);
  if (!words || network.name.empty()) return std::nullopt;
  return network;
}

}  // namespace

std::vector<WifiNetwork> NetworksInRange() {
  std::vector<WifiNetwork> networks;
  std::ifstream file(DeviceFolder() + "/access_points");
  for (std::string line; std::getline(file, line);) {
    if (auto network = Parse(line)) networks.push_back(std::move(*network));
  }
  return networks;
}

}  // namespace platform
