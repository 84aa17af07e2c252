// How offsets into a document's tables stand in its records: values up to 239 in one byte, larger
// ones as 0xF0 and two bytes or 0xF1 and three, most significant first.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zhro {

constexpr uint32_t kLargestIndex = 0xFFFFFF;
constexpr size_t kLongestIndex = 4;

constexpr size_t IndexSize(uint32_t value) { return value < 0xF0 ? 1 : value <= 0xFFFF ? 3 : 4; }

// The size of the index that begins at `bytes`.
constexpr size_t GetIndexSize(const char* bytes) {
  const auto first = static_cast<uint8_t>(*bytes);
  return first < 0xF0 ? 1 : first == 0xF0 ? 3 : 4;
}

constexpr uint32_t GetIndex(const char* bytes) {
  const size_t size = GetIndexSize(bytes);
  if (size == 1) return static_cast<uint8_t>(*bytes);
  uint32_t value = 0;
  for (size_t i = 1; i < size; ++i) value = value << 8 | static_cast<uint8_t>(bytes[i]);
  return value;
}

// Returns the end of what it has written.
constexpr char* StoreIndex(uint32_t value, char* to) {
  const size_t size = IndexSize(value);
  if (size > 1) *to++ = static_cast<char>(size == 3 ? 0xF0 : 0xF1);
  if (size > 3) *to++ = static_cast<char>(value >> 16);
  if (size > 1) *to++ = static_cast<char>(value >> 8);
  *to++ = static_cast<char>(value);
  return to;
}

}  // namespace zhro
