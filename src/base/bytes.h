// The same memory, seen as text or as bytes.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace base {

inline std::string_view AsText(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline std::span<const uint8_t> AsBytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// For filling a string or a text field.
inline std::span<uint8_t> AsWritableBytes(std::span<char> text) {
  return {reinterpret_cast<uint8_t*>(text.data()), text.size()};
}

}  // namespace base
