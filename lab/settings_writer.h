// Makes the settings file that the process reads, from a text that people write:
//
//   # a comment
//   TimeZone = 38
//   HostName = Living room
//   UserId[0] = 0x10000001
//   UserId[1..15] = 0
//
// Names, types and sizes stand in src/system/regmgr/setting_rows.inc and settings.h. A text is the
// rest of its line, a binary value is written as a number. A range of slots means those that have
// no line of their own. What the text does not name is not in the file.
#pragma once

#include <cstdint>
#include <istream>
#include <vector>

namespace lab {

enum class SettingsForm { kPlain, kScrambled };

// Throws std::runtime_error, which quotes the line, when the text is wrong.
std::vector<uint8_t> MakeSettingsFile(std::istream& text, SettingsForm form);

}  // namespace lab
