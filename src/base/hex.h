// Bytes as two hexadecimal digits each, and back.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "base/byte_writer.h"

namespace base {

enum class HexCase { kLower, kUpper };

void WriteHex(ByteWriter& out, std::span<const uint8_t> bytes, HexCase letters = HexCase::kLower);
std::string ToHex(std::span<const uint8_t> bytes, HexCase letters = HexCase::kLower);

// Returns the value of a digit in upper or lower case, or -1 for any other character.
constexpr int HexDigitValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  const int lower = digit | 0x20;
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// Fills `bytes` from `text`. Returns false if `text` isn't exactly two digits for each byte; some
// of the bytes may then have been written.
bool FromHex(std::string_view text, std::span<uint8_t> bytes);

}  // namespace base
