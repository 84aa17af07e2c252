// A heap as the standard containers want it.
//
//   struct Heap {
//     static void* malloc(size_t size);  // null without room
//     static void free(void* block);
//   };
//   std::vector<int, base::Allocator<int, Heap>> numbers;
//
// A heap that is chosen at run time has data members, and is given to the container.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>

namespace base {

// Throws std::bad_alloc, also for sizes that no heap has. It names no max_size, because containers
// answer that one with std::length_error.
template <typename T, typename Heap>
struct Allocator {
  using value_type = T;

  Allocator() = default;
  explicit Allocator(Heap its_heap) : heap(its_heap) {}
  template <typename U>
  Allocator(const Allocator<U, Heap>& other) : heap(other.heap) {}

  T* allocate(size_t count) {
    void* block = count <= SIZE_MAX / sizeof(T) ? heap.malloc(count * sizeof(T)) : nullptr;
    if (block == nullptr) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, size_t) { heap.free(block); }

  bool operator==(const Allocator& other) const {
    if constexpr (std::is_empty_v<Heap>)
      return true;
    else
      return heap == other.heap;
  }

  [[no_unique_address]] Heap heap;
};

}  // namespace base
