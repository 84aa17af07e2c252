// The string type of the XML library's public interface.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

namespace kro::Xml {

// A text that somebody else owns: this is only a pointer and a length. The text need not end with a
// zero byte.
struct String {
  String() = default;
  String(const char* bytes, uint32_t count) : data(bytes), length(count) {}
  // Takes a text that ends with a zero byte. Null gives an empty string.
  String(const char* text) : data(text), length(text ? static_cast<uint32_t>(strlen(text)) : 0) {}
  explicit String(std::string_view text)
      : data(text.data()), length(static_cast<uint32_t>(text.size())) {}

  std::string_view view() const { return {data, length}; }
  bool empty() const { return !data || length == 0; }

  const char* data = nullptr;
  uint32_t length = 0;
};

// Another name by which the system's libraries know String.
using SimpleData = String;

}  // namespace kro::Xml
