// How a document (doc.h) stores numbers that are mostly small, such as offsets in its tables: those
// up to 239 in one byte, larger ones as F0 and two bytes or as F1 and three bytes, the most
// significant byte first.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zhro {

// The largest number that can be stored.
constexpr uint32_t kLargestIndex = 0xFFFFFF;
// How many bytes a number takes at most.
constexpr size_t kLongestIndex = 4;

// Returns how many bytes `value` takes.
constexpr size_t IndexSize(uint32_t value) { return value < 0xF0 ? 1 : value <= 0xFFFF ? 3 : 4; }

// Returns how many bytes the number at `bytes` takes.
constexpr size_t GetIndexSize(const char* bytes) {
  const auto first = static_cast<uint8_t>(*bytes);
  return first < 0xF0 ? 1 : first == 0xF0 ? 3 : 4;
}

// Returns the number that is stored at `bytes`.
constexpr uint32_t GetIndex(const char* bytes) {
  const size_t size = GetIndexSize(bytes);
  if (size == 1) return static_cast<uint8_t>(*bytes);
  uint32_t value = 0;
  for (size_t i = 1; i < size; ++i) value = value << 8 | static_cast<uint8_t>(bytes[i]);
  return value;
}

// Stores `value` at `to` and returns the position after it.
constexpr char* StoreIndex(uint32_t value, char* to) {
  const size_t size = IndexSize(value);
  if (size > 1) *to++ = static_cast<char>(size == 3 ? 0xF0 : 0xF1);
  if (size > 3) *to++ = static_cast<char>(value >> 16);
  if (size > 1) *to++ = static_cast<char>(value >> 8);
  *to++ = static_cast<char>(value);
  return to;
}

}  // namespace zhro
