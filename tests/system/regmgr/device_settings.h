// Settings for a test device.
#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <span>
#include <sstream>
#include <string>

#include "device_fixture.h"
#include "lab/settings_writer.h"

inline void WriteSettingsFile(const TestDevice& device, std::span<const uint8_t> file) {
  const std::filesystem::path path = device.user_partition() / "settings/system.ryx";
  std::filesystem::create_directory(path.parent_path());
  std::filesystem::remove(path);  // a file that is cut and written again waits for the host's disk
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(file.data()), file.size());
}

// `text` as people write settings: "TimeZone = 38\nUserId[0] = 0x10000001\n".
inline void WriteSettings(const TestDevice& device, const std::string& text) {
  std::istringstream lines(text);
  WriteSettingsFile(device, lab::MakeSettingsFile(lines, lab::SettingsForm::kScrambled));
}
