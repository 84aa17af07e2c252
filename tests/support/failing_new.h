// Makes `operator new` fail at a chosen moment. For one file of a test program: the program then
// has the allocation functions of this header.
#pragma once

#include <climits>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <new>

// Of the calling thread.
inline thread_local int allocations_left = INT_MAX;

void* operator new(size_t size) {
  void* const block = allocations_left > 0 ? malloc(size) : nullptr;
  if (block == nullptr) throw std::bad_alloc();
  --allocations_left;
  return block;
}
// The address sanitizer has one of its own, whose blocks the functions below couldn't free.
void* operator new(size_t size, const std::nothrow_t&) noexcept try {
  return operator new(size);
} catch (const std::bad_alloc&) {
  return nullptr;
}
void operator delete(void* block) noexcept { free(block); }
void operator delete(void* block, size_t) noexcept { free(block); }

// Makes the call again and again, each time with one allocation more before memory runs out, until
// it gives another result than `no_memory`.
inline int32_t WithEverMoreMemory(const std::function<int32_t()>& call, int32_t no_memory) {
  for (int allocations = 0;; ++allocations) {
    allocations_left = allocations;
    const int32_t result = call();
    allocations_left = INT_MAX;
    if (result != no_memory) return result;
  }
}
