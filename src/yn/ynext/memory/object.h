// The base of the library's classes. An object remembers the allocator record that its memory came
// from, so `delete` and std::unique_ptr free it in the right place:
//
//   std::unique_ptr<Item> item(new (*allocator) Item(...));
//   if (item == nullptr) return out_of_memory;
#pragma once

#include <cstddef>

#include "yn/ynext/memory/allocator.h"

namespace kro::yn {

class Object {
 public:
  virtual ~Object() = default;

  // Returns null if there is no memory. In that case, the result of `new` is null too, and no
  // constructor runs.
  static void* operator new(size_t size, const KroYnAllocator& allocator) noexcept;
  static void* operator new[](size_t size, const KroYnAllocator& allocator) noexcept;

  static void operator delete(void* object) noexcept;
  static void operator delete[](void* objects) noexcept;
  static void operator delete(void* object, const KroYnAllocator&) noexcept;
  static void operator delete[](void* objects, const KroYnAllocator&) noexcept;
};

}  // namespace kro::yn
