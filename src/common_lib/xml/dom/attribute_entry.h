// The attributes of one element, one entry after the other: a marker, the index of the name, the
// offset of the value in the text table. In the compact form the first of several has another
// marker and their number behind it. A byte that is no marker ends them.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/dom/node.h"
#include "common_lib/xml/dom/table_index.h"

namespace zhro {

struct AttributeEntry {
  uint32_t name;
  uint32_t value;
  const char* end;
};

constexpr bool IsAttribute(const char* entry) { return (*entry & 0x0F) == kAttributeNode; }

AttributeEntry ReadAttribute(const char* entry);

// The bytes of one entry.
class AttributeBytes {
 public:
  // `count` above 1 is for the first of several.
  AttributeBytes(uint32_t name, uint32_t value, int32_t count);
  std::string_view view() const { return {bytes_, size_}; }

 private:
  char bytes_[2 + 2 * kLongestIndex];
  size_t size_;
};

}  // namespace zhro
