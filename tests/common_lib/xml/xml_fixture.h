// Runs the XML library with an allocator that counts its blocks and can run out of memory.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>

#include "common_lib/xml/initializer.h"

// Takes every block from malloc, so that the address sanitizer watches it. May be used from several
// threads.
class WatchedAllocator final : public kro::Xml::MemAllocator {
 public:
  void* allocate(size_t size, void* userData) override {
    EXPECT_EQ(userData, this);
    if (calls_left.fetch_sub(1) <= 0) return nullptr;
    ++blocks;
    return malloc(size);
  }
  void deallocate(void* memory, void* userData) override {
    EXPECT_EQ(userData, this);
    --blocks;
    free(memory);
  }

  kro::Xml::InitParameter parameter() { return {.allocator = this, .userData = this}; }

  std::atomic<int64_t> calls_left = INT64_MAX;
  std::atomic<int64_t> blocks = 0;  // how many blocks are in use
};

// Runs `work` again and again: first with an allocator that has no memory, then with one that has a
// single block, and so on, until `work` returns true because it has succeeded. Each run must give
// back all memory.
template <typename Work>
void WithEveryFailingAllocation(Work work) {
  int64_t calls = 0;
  for (bool done = false; !done; ++calls) {
    ASSERT_LT(calls, 100000) << "never succeeds";
    WatchedAllocator allocator;
    allocator.calls_left = calls;
    done = work(allocator);
    ASSERT_EQ(allocator.blocks, 0) << "after a failure at call " << calls;
  }
  EXPECT_GT(calls, 1) << "asked for no memory";
}

class XmlTest : public testing::Test {
 protected:
  XmlTest() {
    const kro::Xml::InitParameter parameter = allocator_.parameter();
    EXPECT_EQ(initializer_.initialize(&parameter), 0);
  }
  ~XmlTest() override {
    EXPECT_EQ(initializer_.terminate(), 0);
    EXPECT_EQ(allocator_.blocks, 0);
  }

  WatchedAllocator allocator_;
  kro::Xml::Initializer initializer_;
};
