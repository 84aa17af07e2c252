// The objects of one kind (the requests, for example) that belong to one context of the HTTP or the
// TLS library. Callers know them by an id, which contains the kind and the context:
//
//   bits 28 to 31   the kind
//   bits 16 to 27   the context's number
//   bits  0 to 15   a serial number, starting at 1 (id_table.h)
#pragma once

#include <cstdint>
#include <memory_resource>

#include "common_lib/frame/id_table.h"

namespace frame {

constexpr int32_t KindOf(int32_t id) { return static_cast<uint32_t>(id) >> 28; }
constexpr int32_t ContextOf(int32_t id) { return id >> 16 & 0xfff; }

// The objects and the list use the memory of their context. Whoever holds an object must therefore
// hold its context too, and release the object first.
template <typename Object>
class ObjectList : public IdTable<Object> {
 public:
  ObjectList(int32_t kind, int32_t context, std::pmr::memory_resource* memory)
      : IdTable<Object>(kind << 28 | context << 16 | 1, kind << 28 | context << 16 | 0xffff,
                        memory) {}
};

}  // namespace frame
