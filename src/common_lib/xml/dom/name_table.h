// A table of names. A document (doc.h) has one for its elements and one for its attributes. A table
// stores each name only once, however often the name occurs. The document's nodes contain only the
// index of the name.
//
// A name is stored as one byte with the low 8 bits of its length, the name itself, and a zero byte.
// Its index is the offset of its first letter, so no index is 0. Names are never removed.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/dom/array.h"

class zHroNameTable {
 public:
  // Allocates memory for the first names. Returns false if there is none.
  [[nodiscard]] bool Initialize();

  // Returns the number of the chain in which a name is looked for.
  static uint32_t hash(std::string_view name);

  // Returns the index of `name`. If the table doesn't have the name yet, adds it. Returns -1 if
  // there is no memory or if the table is full. `name` must not be a part of this table's memory.
  int32_t lookNins(std::string_view name);

  const char* name(uint32_t index) const { return names_.data() + index; }
  std::string_view bytes() const { return names_.view(); }

 private:
  // Names with the same hash form a chain. `next` is the position of the next entry of the chain in
  // `entries_`, plus 1, or 0 at its end.
  struct Entry {
    uint32_t name;
    uint32_t next;
  };
  static constexpr uint32_t kBuckets = 211;

  // Returns whether the name with this index is `name`.
  bool Holds(uint32_t index, std::string_view name) const;

  zhro::Buffer names_;
  zhro::Array<Entry> entries_;
  // The beginning of the chain for each hash, in the form of Entry::next.
  std::array<uint32_t, kBuckets> buckets_ = {};
};
