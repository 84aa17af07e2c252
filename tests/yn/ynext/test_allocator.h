// An allocator record for tests. It can be made to fail from a chosen allocation on, and checks
// that all its blocks are freed.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <climits>
#include <cstdlib>

#include "yn/ynext/memory/allocator.h"

class TestAllocator : public KroYnAllocatorEx {
 public:
  static constexpr int32_t kNoMemory = -77;

  explicit TestAllocator(int allocations = INT_MAX)
      : KroYnAllocatorEx{{OnMalloc, OnRealloc, OnFree, this}, kNoMemory}, left(allocations) {}
  ~TestAllocator() { EXPECT_EQ(blocks, 0); }

  std::atomic<int> left;
  std::atomic<int> blocks = 0;

 private:
  static void* OnMalloc(size_t size, void* self) { return OnRealloc(nullptr, size, self); }
  static void* OnRealloc(void* block, size_t size, void* argument) {
    auto* self = static_cast<TestAllocator*>(argument);
    if (self->left-- <= 0) return nullptr;
    if (block == nullptr) ++self->blocks;
    return std::realloc(block, size);
  }
  static void OnFree(void* block, void* self) {
    --static_cast<TestAllocator*>(self)->blocks;
    std::free(block);
  }
};
