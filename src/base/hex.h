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

// Of either case; -1 for what is no digit.
constexpr int HexDigitValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  const int lower = digit | 0x20;
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// False unless `text` is exactly two digits for each of `bytes`, which may then be half written.
bool FromHex(std::string_view text, std::span<uint8_t> bytes);

}  // namespace base
