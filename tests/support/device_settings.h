// Puts the console's settings on a test device.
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

// Puts a settings file on the device, for tests that make the file themselves, byte by byte.
inline void WriteSettingsFile(const TestDevice& device, std::span<const uint8_t> file) {
  WriteFile(device.user_partition() / "settings/system.ryx", base::AsText(file));
}

// Puts settings on the device. `text` has lines such as "TimeZone = 38\n", which
// lab/settings_writer.h describes.
inline void WriteSettings(const TestDevice& device, const std::string& text) {
  std::istringstream lines(text);
  WriteSettingsFile(device, lab::MakeSettingsFile(lines, lab::SettingsForm::kScrambled));
}
