// Makes `operator new` fail at a chosen moment. Only one file of a test program may include this:
// the header defines the program's allocation functions.
#pragma once

#include <climits>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <new>

// How many allocations the calling thread may still make before they fail.
inline thread_local int allocations_left = INT_MAX;

void* operator new(size_t size) {
  void* const block = allocations_left > 0 ? malloc(size) : nullptr;
  if (block == nullptr) throw std::bad_alloc();
  --allocations_left;
  return block;
}
// Without this function the address sanitizer would use one of its own, whose memory the functions
// below couldn't free.
void* operator new(size_t size, const std::nothrow_t&) noexcept try {
  return operator new(size);
} catch (const std::bad_alloc&) {
  return nullptr;
}
void operator delete(void* block) noexcept { free(block); }
void operator delete(void* block, size_t) noexcept { free(block); }

// Makes the call again and again until it returns something other than `no_memory`, and returns
// that. The first time, no allocation succeeds; each time after that, one more does. The test
// therefore sees what the call does when memory runs out, at every place where that can happen.
inline int32_t WithEverMoreMemory(const std::function<int32_t()>& call, int32_t no_memory) {
  for (int allocations = 0;; ++allocations) {
    allocations_left = allocations;
    const int32_t result = call();
    allocations_left = INT_MAX;
    if (result != no_memory) return result;
  }
}
