// Lets the standard containers take their memory from one of our heaps.
//
//   struct Heap {
//     static void* malloc(size_t size);  // null if there is no room
//     static void free(void* block);
//   };
//   std::vector<int, base::Allocator<int, Heap>> numbers;
//
// If the heap is chosen only at run time, `Heap` has data members that say which heap to use, and
// the container is constructed with an Allocator that holds such a `Heap`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>

namespace base {

// An allocation that finds no room throws std::bad_alloc.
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
