// Functions for the characters of an XML text, which is in UTF-8.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/result.h"

namespace zhro {

// Values of zHroUTF8Table. Other values stand for single characters, such as '<'; nothing here
// needs names for them.
enum ByteClass : uint8_t {
  kControl = 0,       // a character that XML doesn't allow
  kLead2 = 5,         // the first byte of a character of 2 bytes
  kLead3 = 6,         // the first byte of a character of 3 bytes
  kLead4 = 7,         // the first byte of a character of 4 bytes
  kContinuation = 8,  // any other byte of a character of several bytes
  kSpace = 21,
  kUnderscore = 22,
  kColon = 23,
  kDigit = 25,
  kHyphen = 27,
  kLetter = 37,
  kFullStop = 38,
};

}  // namespace zhro

// Says for each byte which kind of character it is or begins.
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
  // The value of each character is its position in this string. A space means that no single
  // character has this value.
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
  // Returns whether an element may have this name. Accepts every character of several bytes, even
  // if XML doesn't allow it in names.
  static bool IsValidXMLName(std::string_view name);

  // Writes a character as UTF-8. `out` must have room for 6 bytes. Returns how many bytes it has
  // written, or 0 if the code point is above 0x7FFFFFFF.
  static int32_t UnicodeToUTF8Char(char* out, uint32_t code_point);
  // Writes the character of a reference such as "&#65;" as UTF-8, followed by a zero byte. `out`
  // must have room for 5 bytes, and `*length` doesn't count the zero byte. Returns kNotXmlCharacter
  // and writes only the zero byte if XML doesn't allow this character.
  static zHResult ResolveCharRef(int32_t code_point, char* out, int32_t* length);

  // Reads a decimal number. Returns kUnexpectedEnd for an empty text, kNotDecimal if it contains
  // anything but digits, and kBadCharacterReference if the number doesn't fit. In these cases
  // `*value` doesn't change.
  static zHResult GetDecimalInteger(int32_t* value, std::string_view digits);
  // Reads a hexadecimal number. Returns kUnexpectedEnd for an empty text, kNotHexadecimal if it
  // contains anything but hexadecimal digits, and kBadCharacterReference if the number doesn't fit.
  // In these cases `*value` doesn't change.
  static zHResult GetHexInteger(int32_t* value, std::string_view digits);
};

// Reads one character of UTF-8, which has `length` bytes. Returns kBadUtf8Length if `length` is not
// 1 to 6. The bytes themselves are not checked.
zHResult UTF8ToUnicode(const char* bytes, int32_t length, uint32_t* code_point);

namespace kro::zHro::util {

// Returns whether a text begins with a byte-order mark. Reads 3 bytes. `bytes` may be null.
bool isUTF8Bom(const char* bytes);

}  // namespace kro::zHro::util
