// Makes a test device like the lab's sample device, with some settings changed.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "support/device_settings.h"

// New values of settings, by their names. std::nullopt removes a setting.
using SettingChanges = std::map<std::string, std::optional<std::string>>;

inline void MakeSampleDevice(const TestDevice& device, const SettingChanges& changes = {}) {
  std::string text;
  std::ifstream sample(LabFile("sample_device/settings"));
  for (std::string line; std::getline(sample, line);) {
    if (!changes.contains(line.substr(0, line.find(' ')))) text += line + "\n";
  }
  for (const auto& [name, value] : changes) {
    if (value) text += name + " = " + *value + "\n";
  }
  WriteSettings(device, text);
  WriteFile(device.folder() / "access_points", ReadFile(LabFile("sample_device/access_points")));
}

// Returns the settings that give "eth0" a static address.
inline SettingChanges StaticEthernet(const std::string& address) {
  return {{"EthernetIpMethod", "1"},
          {"EthernetAddress", address},
          {"EthernetNetmask", "255.255.255.0"}};
}
