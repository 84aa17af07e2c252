// Names and texts as the XML interface takes and gives them.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

namespace kro::Xml {

// Views bytes that somebody else owns; they need not end with a zero byte.
struct String {
  String() = default;
  String(const char* bytes, uint32_t count) : data(bytes), length(count) {}
  // A whole zero-terminated text; null gives an empty view.
  String(const char* text) : data(text), length(text ? static_cast<uint32_t>(strlen(text)) : 0) {}
  explicit String(std::string_view text)
      : data(text.data()), length(static_cast<uint32_t>(text.size())) {}

  std::string_view view() const { return {data, length}; }
  bool empty() const { return !data || length == 0; }

  const char* data = nullptr;
  uint32_t length = 0;
};

using SimpleData = String;

}  // namespace kro::Xml
