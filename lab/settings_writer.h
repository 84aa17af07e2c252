// Makes the settings file that the process reads, from a text that people write:
//
//   # a comment
//   TimeZone = 38
//   HostName = Living room
//   UserId[0] = 0x10000001
//   UserId[1..15] = 0
//
// src/system/regmgr/setting_rows.inc and settings.h have the names, types and sizes of all
// settings. A text value extends to the end of its line, and a binary value is written as a number.
// A line for a range of slots, like the last one above, applies to the slots that have no line of
// their own. Settings that the text doesn't mention are not in the file.
#pragma once

#include <cstdint>
#include <istream>
#include <vector>

namespace lab {

enum class SettingsForm { kPlain, kScrambled };

// Returns the settings file. If a line is wrong, throws a std::runtime_error that quotes it.
std::vector<uint8_t> MakeSettingsFile(std::istream& text, SettingsForm form);

}  // namespace lab
