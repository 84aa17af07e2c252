// The attributes of one element, one entry after the other: a marker, the index of the name, the
// offset of the value in the text table. In the compact form the first of several has another
// marker and their number behind it. A byte that is no marker ends them.
#pragma once

#include <cstdint>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/dom/node.h"

namespace zhro {

struct AttributeEntry {
  uint32_t name;
  uint32_t value;
  const char* end;
};

constexpr bool IsAttribute(const char* entry) { return (*entry & 0x0F) == kAttributeNode; }

AttributeEntry ReadAttribute(const char* entry);

// `count` above 1 is for the first of several.
[[nodiscard]] bool AppendAttribute(uint32_t name, uint32_t value, int32_t count, Buffer& entries);

}  // namespace zhro
