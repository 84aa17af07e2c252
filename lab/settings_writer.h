// Makes the settings file that the process reads, from a text that people write:
//
//   # a comment
//   TimeZone = 38
//   HostName = Living room
//   UserId[0] = 0x10000001
//   UserId[1..15] = 0
//
// src/system/regmgr/setting_rows.inc and settings.h have the names, types and sizes of all
// settings. A value that is a text goes to the end of its line, and one that consists of bytes is
// written as a number. A line for a range of slots, like the last one above, is for those that have
// no line of their own. A setting that the text doesn't name isn't in the file.
#pragma once

#include <cstdint>
#include <istream>
#include <vector>

namespace lab {

enum class SettingsForm { kPlain, kScrambled };

// Returns the settings file. If a line is wrong, throws a std::runtime_error that quotes it.
std::vector<uint8_t> MakeSettingsFile(std::istream& text, SettingsForm form);

}  // namespace lab
