// Classes of bytes, and UTF-8 as the parser core needs it. Nothing here allocates memory.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/result.h"

namespace zhro {

// The classes that have a use; zHroUTF8Table gives a number to every kind of byte.
enum ByteClass : uint8_t {
  kControl = 0,  // not allowed in XML text
  kLead2 = 5,    // begins a sequence of 2, 3 or 4 bytes
  kLead3 = 6,
  kLead4 = 7,
  kContinuation = 8,
  kSpace = 21,
  kUnderscore = 22,
  kColon = 23,
  kDigit = 25,
  kHyphen = 27,
  kLetter = 37,
  kFullStop = 38,
};

}  // namespace zhro

// The class of each byte.
inline constexpr std::array<uint8_t, 256> zHroUTF8Table = [] {
  struct Range {
    uint8_t first, last, value;
  };
  constexpr Range kRanges[] = {
      {'\t', '\n', zhro::kSpace},        {'\r', '\r', zhro::kSpace}, {' ', ' ', zhro::kSpace},
      {'0', '9', zhro::kDigit},          {'A', 'Z', zhro::kLetter},  {'a', 'z', zhro::kLetter},
      {0x80, 0xBF, zhro::kContinuation}, {0xC0, 0xDF, zhro::kLead2}, {0xE0, 0xEF, zhro::kLead3},
      {0xF0, 0xF7, zhro::kLead4},        {0xF8, 0xFB, 39},           {0xFC, 0xFF, 40},
  };
  // One character for each class from 0 on; a space where no single character is meant.
  constexpr std::string_view kSingles = "  <&]      >\"'=?!/;#[ _:   -  %()*+,| .";
  constexpr std::string_view kOthers = "$@\\^`{}~\x7F";

  std::array<uint8_t, 256> table = {};
  for (const Range& range : kRanges) {
    for (int byte = range.first; byte <= range.last; ++byte) table[byte] = range.value;
  }
  for (uint8_t value = 0; value < kSingles.size(); ++value) {
    if (kSingles[value] != ' ') table[static_cast<uint8_t>(kSingles[value])] = value;
  }
  for (char other : kOthers) table[static_cast<uint8_t>(other)] = 28;
  return table;
}();

namespace zhro {

constexpr bool IsSpace(char byte) { return zHroUTF8Table[static_cast<uint8_t>(byte)] == kSpace; }

}  // namespace zhro

struct zHroUTF8Utils {
  static bool IsValidUnicodeXMLCharacter(uint32_t code_point);
  // Looks at the form of multi-byte characters only.
  static bool IsValidXMLName(std::string_view name);

  // The number of bytes written, up to 6; 0 for a code point over 0x7FFFFFFF.
  static int32_t UnicodeToUTF8Char(char* out, uint32_t code_point);
  // Writes the character of a numeric reference, up to 4 bytes, and a zero byte. kNotXmlCharacter
  // for what may not stand in an XML text: `out` is empty then.
  static zHResult ResolveCharRef(int32_t code_point, char* out, int32_t* length);

  // Read all of `digits`. `value` changes only on success. A number that doesn't fit gives
  // kBadCharacterReference.
  static zHResult GetDecimalInteger(int32_t* value, std::string_view digits);
  static zHResult GetHexInteger(int32_t* value, std::string_view digits);
};

// Decodes one sequence of `length` bytes, 1 to 6, whose form is not checked.
zHResult UTF8ToUnicode(const char* bytes, int32_t length, uint32_t* code_point);

namespace kro::zHro::util {

bool isUTF8Bom(const char* bytes);  // reads 3 bytes; false for null

}  // namespace kro::zHro::util
