// Finds the next byte with a special meaning, such as the quote that ends a string. The parsers and
// the JSON writer spend most of their time here.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace kro::yn {

// Returns how many bytes of `text` come before the first byte for which `stops(byte)` is true. To
// be fast, it also calls `stops` with sixteen bytes at once, so `stops` may be made only of
// comparisons and "|".
inline size_t LengthBefore(std::string_view text, auto stops) {
  static_assert(std::endian::native == std::endian::little);
  using Sixteen = uint8_t __attribute__((vector_size(16)));
  size_t length = 0;
  for (; length + sizeof(Sixteen) <= text.size(); length += sizeof(Sixteen)) {
    Sixteen bytes;
    memcpy(&bytes, text.data() + length, sizeof(bytes));
    const auto hits = stops(bytes);
    uint64_t halves[2];
    memcpy(halves, &hits, sizeof(halves));
    if (halves[0] != 0) return length + std::countr_zero(halves[0]) / 8;
    if (halves[1] != 0) return length + 8 + std::countr_zero(halves[1]) / 8;
  }
  while (length < text.size() && !stops(static_cast<uint8_t>(text[length]))) ++length;
  return length;
}

// Removes from the beginning of `text` the bytes that LengthBefore counts, and returns them.
inline std::string_view TakeBefore(std::string_view* text, auto stops) {
  const std::string_view taken(text->data(), LengthBefore(*text, stops));
  text->remove_prefix(taken.size());
  return taken;
}

}  // namespace kro::yn
