// How a document (doc.h) stores the attributes of an element: as a row of entries. Each entry is
//
//   a marker, 01
//   the index of the name in the table of attribute names
//   the offset of the value in the table of texts
//
// The file table_index.h says how the two numbers are stored. The row ends at a byte that isn't a
// marker. In the compact form, an element with several attributes has the marker 21 in its first
// entry, followed by the number of attributes.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/dom/node.h"
#include "common_lib/xml/dom/table_index.h"

namespace zhro {

// The content of an entry.
struct AttributeEntry {
  uint32_t name;    // the index of the name
  uint32_t value;   // the offset of the value
  const char* end;  // where the next entry begins, if there is one
};

// Returns whether `entry` points to an entry, not to the end of the row.
constexpr bool IsAttribute(const char* entry) { return (*entry & 0x0F) == kAttributeNode; }

AttributeEntry ReadAttribute(const char* entry);

// Makes an entry.
class AttributeBytes {
 public:
  // `count` is the number of attributes if this is the first of several entries in the compact
  // form. Otherwise it is 1.
  AttributeBytes(uint32_t name, uint32_t value, int32_t count);
  std::string_view view() const { return {bytes_, size_}; }

 private:
  char bytes_[2 + 2 * kLongestIndex];
  size_t size_;
};

}  // namespace zhro
