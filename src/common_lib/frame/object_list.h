// The objects of one kind in a context, by the ids that callers know them by:
//
//   bits 28 to 31   the kind
//   bits 16 to 27   the context's number
//   bits  0 to 15   a serial from 1 on, which goes round and leaves out those in use
#pragma once

#include <cstdint>
#include <memory_resource>

#include "common_lib/frame/id_table.h"

namespace frame {

constexpr int32_t KindOf(int32_t id) { return static_cast<uint32_t>(id) >> 28; }
constexpr int32_t ContextOf(int32_t id) { return id >> 16 & 0xfff; }

// Objects and the list live in their context's memory: whoever holds one holds the context too, and
// lets go of the object first.
template <typename Object>
class ObjectList : public IdTable<Object> {
 public:
  ObjectList(int32_t kind, int32_t context, std::pmr::memory_resource* memory)
      : IdTable<Object>(kind << 28 | context << 16 | 1, kind << 28 | context << 16 | 0xffff,
                        memory) {}
};

}  // namespace frame
