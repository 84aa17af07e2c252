// An allocator record that counts its blocks, and fails when it is told to.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>

#include "yn/ynext/memory/allocator.h"

struct CountingAllocator {
  ~CountingAllocator() { EXPECT_EQ(blocks, 0); }

  KroYnAllocator record() {
    return {[](size_t size, void* argument) -> void* {
              auto& self = *static_cast<CountingAllocator*>(argument);
              if (self.left-- <= 0) return nullptr;
              ++self.blocks;
              return malloc(size);
            },
            nullptr,
            [](void* block, void* argument) {
              --static_cast<CountingAllocator*>(argument)->blocks;
              free(block);
            },
            this};
  }

  std::atomic<int> left = 1'000'000;
  std::atomic<int> blocks = 0;
};
