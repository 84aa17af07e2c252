// Views of text as bytes and of bytes as text. Nothing is copied.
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

// Lets code that writes bytes fill a string or a text field.
inline std::span<uint8_t> AsWritableBytes(std::span<char> text) {
  return {reinterpret_cast<uint8_t*>(text.data()), text.size()};
}

}  // namespace base
