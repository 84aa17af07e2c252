// Settings for a test device.
#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <span>
#include <sstream>
#include <string>

#include "base/bytes.h"
#include "lab/settings_writer.h"
#include "support/device.h"
#include "support/files.h"

inline void WriteSettingsFile(const TestDevice& device, std::span<const uint8_t> file) {
  WriteFile(device.user_partition() / "settings/system.ryx", base::AsText(file));
}

// `text` as people write settings: "TimeZone = 38\nUserId[0] = 0x10000001\n".
inline void WriteSettings(const TestDevice& device, const std::string& text) {
  std::istringstream lines(text);
  WriteSettingsFile(device, lab::MakeSettingsFile(lines, lab::SettingsForm::kScrambled));
}
