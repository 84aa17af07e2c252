#include "common_lib/qam/misc/allocator/heap_allocator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <map>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "support/output.h"

namespace qam::memory {
namespace {

// A heap that is made before all other static objects, and used by the next one.
__attribute__((init_priority(101))) HeapAllocator early_heap(nullptr, 4096, "early", nullptr);
__attribute__((init_priority(102))) std::pmr::vector<char> early_vector(100, early_heap.resource());

TEST(HeapAllocatorTest, WorksBeforeMain) { EXPECT_GE(early_heap.used_bytes(), 100); }

TEST(HeapAllocatorTest, ReportsNameAndRange) {
  HeapAllocator heap(nullptr, 1'048'576, "0123456789012345678901234567890123456789", nullptr);
  EXPECT_STREQ(heap.GetName(), "0123456789012345678901234567890");
  void* base = nullptr;
  uint32_t size = 0;
  heap.GetRange(&base, &size);
  EXPECT_NE(base, nullptr);
  EXPECT_EQ(size, 1'048'576);
}

TEST(HeapAllocatorTest, KeepsCount) {
  HeapAllocator heap(nullptr, 100'000, "count", nullptr);
  const uint32_t free_at_first = heap.GetFreeSize();
  void* block = heap.kro_qam_malloc(100);
  const uint32_t used = heap.used_bytes();
  EXPECT_EQ(used, heap.kro_qam_musable_size(block));
  EXPECT_GE(used, 100);
  EXPECT_LE(heap.GetFreeSize(), free_at_first - used);

  block = heap.kro_qam_realloc(block, 5'000);
  const uint32_t peak = heap.used_bytes();
  EXPECT_EQ(peak, heap.kro_qam_musable_size(block));
  block = heap.kro_qam_realloc(block, 100);
  EXPECT_EQ(heap.used_bytes(), used);
  heap.kro_qam_free(nullptr);
  EXPECT_EQ(heap.used_bytes(), used);

  heap.kro_qam_free(block);
  EXPECT_EQ(heap.used_bytes(), 0);
  EXPECT_EQ(heap.peak_bytes(), peak);
  EXPECT_EQ(heap.GetFreeSize(), free_at_first);
}

TEST(HeapAllocatorTest, SaysWhatItCouldNotAllocate) {
  HeapAllocator heap(nullptr, 100'000, "small", nullptr);
  char* block = static_cast<char*>(heap.kro_qam_malloc(100));
  memset(block, 'x', 100);
  const uint32_t used = heap.used_bytes();

  struct Failure {
    std::string size;
    std::function<void*()> allocate;
  };
  const std::vector<Failure> failures = {
      {"300000", [&] { return heap.kro_qam_malloc(300'000); }},
      {"300001", [&] { return heap.kro_qam_realloc(block, 300'001); }},
      {"300002", [&] { return heap.kro_qam_memalign(64, 300'002); }},
      {"300003", [&] { return heap.kro_qam_calloc(3, 100'001); }},
      // The product is 2^32 + 16. It must not wrap and become 16.
      {"4294967295", [&] { return heap.kro_qam_calloc(0x10000001, 16); }},
  };
  for (const Failure& failure : failures) {
    EXPECT_EQ(
        CapturedOutput([&] { EXPECT_EQ(failure.allocate(), nullptr); }),
        "[KroQam] warning : couldn't allocate memory " + failure.size + " bytes (name = small)\n");
  }
  EXPECT_EQ(heap.used_bytes(), used);
  EXPECT_EQ(std::count(block, block + 100, 'x'), 100);

  const HeapAllocator::Option quiet = {.reserved = {}, .quiet = true, .second_flag = false};
  HeapAllocator quiet_heap(nullptr, 100'000, "quiet", &quiet);
  EXPECT_EQ(CapturedOutput([&] { EXPECT_EQ(quiet_heap.kro_qam_malloc(300'000), nullptr); }), "");
}

TEST(HeapAllocatorTest, ClearsAndAligns) {
  HeapAllocator heap(nullptr, 100'000, "align", nullptr);
  void* dirty = heap.kro_qam_malloc(1'000);
  memset(dirty, 'x', 1'000);
  heap.kro_qam_free(dirty);
  const char* cleared = static_cast<char*>(heap.kro_qam_calloc(10, 100));
  EXPECT_EQ(cleared, dirty);
  EXPECT_EQ(std::count(cleared, cleared + 1'000, '\0'), 1'000);

  for (const auto& [asked, given] : {std::pair{0, 16}, {8, 16}, {48, 64}, {4096, 4096}}) {
    void* block = heap.kro_qam_memalign(asked, 10);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % given, 0) << asked;
  }
}

TEST(HeapAllocatorTest, LivesInTheCallersBlock) {
  std::vector<char> memory(1'000, 'x');
  for (const uint32_t size : {1'000, 100, 0}) {
    const std::string printed = CapturedOutput([&] {
      HeapAllocator heap(memory.data(), size, "external", nullptr);
      void* base = nullptr;
      uint32_t rounded = 0;
      heap.GetRange(&base, &rounded);
      EXPECT_EQ(base, memory.data());
      EXPECT_EQ(rounded, size / 16 * 16);
      EXPECT_EQ(heap.kro_qam_malloc(10) != nullptr, size == 1'000);
    });
    EXPECT_THAT(printed,
                testing::StartsWith("heap_size(" + std::to_string(size / 16 * 16) +
                                    ") is too small. mspace takes 1120 bytes for it's management "
                                    "area.\n"));
  }
  std::ranges::fill(memory, 'y');  // the heap is gone, and the memory belongs to the caller again
}

// The sanitizers end the process when there is no memory.
#if !defined(__clang__) && !defined(__SANITIZE_THREAD__)
TEST(HeapAllocatorTest, ConstructsWithoutMemory) {
  const rlimit limit = {1 << 30, 1 << 30};
  ASSERT_EQ(setrlimit(RLIMIT_AS, &limit), 0);
  EXPECT_EQ(CapturedOutput([&] {
              HeapAllocator heap(nullptr, 0x7fffff01, "huge", nullptr);
              EXPECT_EQ(heap.kro_qam_malloc(1), nullptr);
              EXPECT_EQ(heap.GetFreeSize(), 0);
            }),
            "[KroQam] warning : couldn't allocate memory block 2147483648 bytes (name = huge)\n"
            "[KroQam] warning : couldn't allocate memory 1 bytes (name = huge)\n");
}
#endif

TEST(HeapAllocatorTest, FeedsStandardContainers) {
  const HeapAllocator::Option quiet = {.reserved = {}, .quiet = true, .second_flag = false};
  HeapAllocator heap(nullptr, 100'000, "containers", &quiet);
  {
    std::pmr::map<int, std::pmr::string> texts(heap.resource());
    EXPECT_THROW(
        {
          for (int i = 0;; ++i) texts.emplace(i, std::string(100, 'x'));
        },
        std::bad_alloc);
    EXPECT_GT(texts.size(), 500);
    EXPECT_GT(heap.used_bytes(), texts.size() * 100);
  }
  EXPECT_EQ(heap.used_bytes(), 0);
}

// What each of several threads does at the same time: it fills the heap and frees its blocks, again
// and again.
void FillAndFree(HeapAllocator& heap, unsigned seed) {
  struct Block {
    char* memory;
    uint32_t size;
    char fill;
  };
  std::mt19937 random(seed);
  std::vector<Block> blocks;
  const auto check = [](const Block& block, uint32_t size) {
    ASSERT_EQ(reinterpret_cast<uintptr_t>(block.memory) % 16, 0);
    ASSERT_EQ(std::count(block.memory, block.memory + size, block.fill), size);
  };
  for (int round = 0; round < 20; ++round) {
    for (bool full = false; !full;) {
      const uint32_t size = random() % 3'000;
      const char fill = static_cast<char>(random());
      Block block = {nullptr, 0, 0};
      if (!blocks.empty() && random() % 3 == 0) {
        std::swap(blocks[random() % blocks.size()], blocks.back());
        block = blocks.back();
        blocks.pop_back();
      }
      void* memory = heap.kro_qam_realloc(block.memory, size);
      full = memory == nullptr;
      if (!full) {
        check({static_cast<char*>(memory), size, block.fill}, std::min(size, block.size));
        block = {static_cast<char*>(memory), size, fill};
        memset(memory, fill, size);
      }
      if (block.memory != nullptr) blocks.push_back(block);
    }
    std::ranges::shuffle(blocks, random);
    const size_t kept = round % 4 == 3 ? 0 : blocks.size() / 2;
    while (blocks.size() > kept) {
      check(blocks.back(), blocks.back().size);
      heap.kro_qam_free(blocks.back().memory);
      blocks.pop_back();
    }
  }
}

TEST(HeapAllocatorTest, ServesManyThreadsUntilItIsFull) {
  const HeapAllocator::Option quiet = {.reserved = {}, .quiet = true, .second_flag = false};
  HeapAllocator heap(nullptr, 1 << 20, "crowd", &quiet);
  const uint32_t free_at_first = heap.GetFreeSize();
  std::vector<std::thread> threads;
  for (unsigned i = 0; i < 16; ++i) threads.emplace_back([&heap, i] { FillAndFree(heap, i); });
  for (std::thread& thread : threads) thread.join();

  EXPECT_EQ(heap.used_bytes(), 0);
  EXPECT_EQ(heap.GetFreeSize(), free_at_first);
  EXPECT_GT(heap.peak_bytes(), free_at_first / 10 * 9);
  EXPECT_NE(heap.kro_qam_malloc(free_at_first - 8), nullptr);
}

TEST(HeapAllocatorTest, DumpsTheListOfHeaps) {
  const std::string head =
      "Dump All HeapAllocator(s)\n"
      " # Addr           Size     Free(%)         Peak(%)     Name\n";
  const auto dump = [] { HeapAllocator::DoCommand(nullptr, nullptr); };
  EXPECT_EQ(CapturedOutput(dump), head + "   - no heap allocator created.\n");

  HeapAllocator first(nullptr, 100'000, "first", nullptr);
  HeapAllocator::initializeAllocatorList(&first);
  {
    HeapAllocator second(nullptr, 200'000, "second", nullptr);
    EXPECT_TRUE(HeapAllocator::is_register_allocator(&second));
    EXPECT_THAT(
        CapturedOutput(dump),
        testing::MatchesRegex(".*\n 0 0x[0-9a-f]+   100000 .*%\\)        0\\( 0.0%\\) first\n"
                              " 1 0x[0-9a-f]+   200000 .*%\\)        0\\( 0.0%\\) second\n"));
  }
  EXPECT_THAT(CapturedOutput(dump), testing::Not(testing::HasSubstr("second")));
  HeapAllocator::finalizeAllocatorList(&first);
  EXPECT_FALSE(HeapAllocator::is_register_allocator(&first));
}

}  // namespace
}  // namespace qam::memory
