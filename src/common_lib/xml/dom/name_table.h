// The names of a document's elements, or of its attributes: each is stored once, and nodes refer to
// it by its index.
//
// A stored name is one byte with the low 8 bits of its length, the name and a zero byte. Its index
// is the offset of its first byte, so no index is 0. Names are never removed.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/dom/array.h"

class zHroNameTable {
 public:
  [[nodiscard]] bool Initialize();  // memory for the first names

  static uint32_t hash(std::string_view name);

  // The index of `name`, which is stored when it is new and must not lie in this table. -1 without
  // memory and when the table is full; nothing has changed then.
  int32_t lookNins(std::string_view name);

  const char* name(uint32_t index) const { return names_.data() + index; }
  std::string_view bytes() const { return names_.view(); }

 private:
  struct Entry {
    uint32_t name;
    uint32_t next;
  };
  static constexpr uint32_t kBuckets = 211;

  bool Holds(uint32_t index, std::string_view name) const;

  zhro::Buffer names_;
  // Chains of entries, linked by their position plus one; 0 ends a chain.
  zhro::Array<Entry> entries_;
  std::array<uint32_t, kBuckets> buckets_ = {};
};
