// The inner loop of the parsers and the writer: finding the next byte that means something.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace kro::yn {

// How many bytes of `text` come before the first for which `stops` holds. It is asked about one
// uint8_t, and about sixteen at once: so it is made of comparisons and "|".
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

// Takes those bytes off `text`.
inline std::string_view TakeBefore(std::string_view* text, auto stops) {
  const std::string_view taken(text->data(), LengthBefore(*text, stops));
  text->remove_prefix(taken.size());
  return taken;
}

}  // namespace kro::yn
