#include "platform/memory_space.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <random>
#include <vector>

#include "support/output.h"

namespace platform {
namespace {

constexpr size_t kRecordSize = 8;

// A space at an odd address, with margins that it must leave alone.
class TestSpace {
 public:
  explicit TestSpace(size_t size)
      : memory_(kMargin + size + kMargin, 'm'),
        space_(MemorySpace::Create(memory_.data() + kMargin, size)) {}
  ~TestSpace() {
    if (space_ != nullptr) space_->Destroy();
    EXPECT_EQ(std::count(memory_.begin(), memory_.begin() + kMargin, 'm'), kMargin);
    EXPECT_EQ(std::count(memory_.end() - kMargin, memory_.end(), 'm'), kMargin);
  }
  MemorySpace* operator->() const { return space_; }
  MemorySpace* get() const { return space_; }

 private:
  static constexpr int kMargin = 33;
  std::vector<char> memory_;
  MemorySpace* const space_;
};

// Allocates and frees at random, keeps a list of its own of what is allocated, and checks the space
// against that.
class Model {
 public:
  Model(MemorySpace& space, unsigned seed) : space_(space), random_(seed) {}

  void Step() {
    const size_t size = Size();
    switch (blocks_.empty() ? 0 : random_() % 5) {
      case 0:
      case 1:
        Add(space_.Allocate(size), size, 1);
        break;
      case 2: {
        const size_t alignment = size_t{1} << random_() % 13;
        Add(space_.AllocateAligned(alignment, size), size, alignment);
        break;
      }
      case 3: {
        const auto [memory, fill] = TakeAny();
        const size_t kept = std::min(size, MemorySpace::UsableSize(memory));
        char* moved = static_cast<char*>(space_.Reallocate(memory, size));
        if (moved == nullptr) {
          blocks_[memory] = fill;
          ExpectFull(size, 1);
          break;
        }
        EXPECT_EQ(std::count(moved, moved + kept, fill), kept);
        Add(moved, size, 1);
        break;
      }
      case 4:
        Free(TakeAny());
        break;
    }
  }

  void FreeAll() {
    while (!blocks_.empty()) Free(TakeAny());
  }

 private:
  using Block = std::pair<char*, char>;  // its memory, and what all of it is filled with

  // Returns a size that is mostly small, and at times a good part of the space.
  size_t Size() { return random_() % (space_.size() >> random_() % 16 | 1); }

  Block TakeAny() {
    const auto block = std::next(blocks_.begin(), random_() % blocks_.size());
    const Block taken = *block;
    blocks_.erase(block);
    return taken;
  }

  void Free(Block block) {
    const size_t size = MemorySpace::UsableSize(block.first);
    EXPECT_EQ(std::count(block.first, block.first + size, block.second), size);
    space_.Free(block.first);
  }

  void Add(void* memory, size_t size, size_t alignment) {
    if (memory == nullptr) return ExpectFull(size, alignment);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(memory) % std::max<size_t>(alignment, 16), 0);
    const size_t usable = MemorySpace::UsableSize(memory);
    EXPECT_GE(usable, size);
    const char fill = static_cast<char>(random_());
    memset(memory, fill, usable);  // spoils any block that this one overlaps
    EXPECT_TRUE(blocks_.try_emplace(static_cast<char*>(memory), fill).second);
  }

  // An allocation may fail only if no free piece is larger than what it needs by a sixteenth.
  void ExpectFull(size_t size, size_t alignment) {
    const size_t needed = size + kRecordSize + 15 + (alignment > 16 ? alignment + 16 : 0);
    EXPECT_LT(LargestGap(), std::max<size_t>(needed, 32) * 17 / 16 + 16);
  }

  size_t LargestGap() {
    size_t in_use = 0;
    size_t largest = 0;
    const char* end = nullptr;
    for (const auto& [memory, fill] : blocks_) {
      if (end != nullptr) largest = std::max<size_t>(largest, memory - kRecordSize - end);
      end = memory + MemorySpace::UsableSize(memory);
      in_use += MemorySpace::UsableSize(memory);
    }
    EXPECT_EQ(space_.used(), in_use);
    return largest;
  }

  MemorySpace& space_;
  std::mt19937 random_;
  std::map<char*, char> blocks_;
};

TEST(MemorySpaceTest, BehavesLikeTheModel) {
  for (const size_t size : {2'000, 50'000, 500'000}) {
    for (unsigned seed = 0; seed < 5; ++seed) {
      SCOPED_TRACE(testing::Message() << size << " bytes, seed " << seed);
      TestSpace space(size);
      Model model(*space.get(), seed);
      for (int round = 0; round < 4; ++round) {
        for (int i = 0; i < 3'000; ++i) model.Step();
        model.FreeAll();
        EXPECT_EQ(space->used(), 0);
        void* all = space->Allocate(space->size() - kRecordSize);
        EXPECT_NE(all, nullptr);
        EXPECT_EQ(space->Allocate(0), nullptr);
        space->Free(all);
      }
      ASSERT_FALSE(HasFailure());
    }
  }
}

TEST(MemorySpaceTest, StaysInsideItsBlock) {
  size_t smallest = 0;
  for (size_t size = 0; size < 3'000; ++size) {
    TestSpace space(size);
    if (space.get() == nullptr) {
      EXPECT_EQ(smallest, 0) << size;
      continue;
    }
    if (smallest == 0) smallest = size;
    while (void* memory = space->Allocate(1)) memset(memory, 1, MemorySpace::UsableSize(memory));
    EXPECT_EQ(space->left(), 0);
  }
  EXPECT_LT(smallest, 1'000);
}

TEST(MemorySpaceTest, ImpossibleSizesGiveNull) {
  TestSpace space(10'000);
  void* memory = space->Allocate(10);
  for (const size_t size : {space->size(), size_t{UINT32_MAX}, SIZE_MAX / 2 + 1, SIZE_MAX}) {
    EXPECT_EQ(space->Allocate(size), nullptr);
    EXPECT_EQ(space->AllocateAligned(64, size), nullptr);
    EXPECT_EQ(space->AllocateAligned(SIZE_MAX / 2 + 1, size), nullptr);
    EXPECT_EQ(space->Reallocate(memory, size), nullptr);
  }
  EXPECT_EQ(space->AllocateAligned(SIZE_MAX / 2 + 1, 10), nullptr);
}

TEST(MemorySpaceTest, ReallocationStaysInPlaceWhereItCan) {
  TestSpace space(100'000);
  void* memory = space->Allocate(100);
  EXPECT_EQ(space->Reallocate(memory, 50'000), memory);
  EXPECT_EQ(space->Reallocate(memory, 1'000), memory);
  void* next = space->Allocate(100);
  EXPECT_EQ(next, static_cast<char*>(memory) + MemorySpace::UsableSize(memory) + kRecordSize);
  EXPECT_NE(space->Reallocate(memory, 2'000), memory);
}

TEST(MemorySpaceTest, AFullSpaceGrowsABlockIntoASmallOneThatWasFreed) {
  TestSpace space(10'000);
  void* memory = space->Allocate(100);
  void* next = space->Allocate(100);
  while (space->Allocate(100) != nullptr) {
  }
  EXPECT_EQ(space->Reallocate(memory, 200), nullptr);
  space->Free(next);
  EXPECT_EQ(space->Reallocate(memory, 200), memory);
}

// Each case frees the blocks of a row in the given order. The last number is a block that is
// already free, which must be noticed.
TEST(MemorySpaceDeathTest, UseAfterFreeEndsTheProcess) {
  for (const std::vector<int>& order : std::vector<std::vector<int>>{
           {1, 1}, {0, 1, 1}, {1, 0, 1}, {2, 1, 1}, {1, 2, 1}, {0, 2, 1, 1}, {0, 1, 2, 3, 2}}) {
    for (const size_t size : {100, 1'000}) {
      TestSpace space(10'000);
      std::array<void*, 4> row;
      for (void*& memory : row) memory = space->Allocate(size);
      for (size_t i = 0; i + 1 < order.size(); ++i) space->Free(row[order[i]]);
      EXPECT_DEATH((LogToStandardError(), space->Free(row[order.back()])),
                   "memory space: freed twice");
      EXPECT_DEATH((LogToStandardError(), space->Reallocate(row[order.back()], 50)),
                   "memory space: freed twice");
    }
  }
}

TEST(MemorySpaceDeathTest, ForeignPointersEndTheProcess) {
  TestSpace space(10'000);
  TestSpace other(10'000);
  char* memory = static_cast<char*>(space->Allocate(100));
  memset(memory, 0, 100);
  EXPECT_DEATH((LogToStandardError(), space->Free(memory + 32)), "memory space: .*foreign");
  EXPECT_DEATH((LogToStandardError(), space->Free(other->Allocate(100))),
               "memory space: .*foreign");
}

// Without the address sanitizer the damage is noticed when a block is freed; with it, at the write.
TEST(MemorySpaceDeathTest, WritingPastTheEndEndsTheProcess) {
  TestSpace space(10'000);
  char* volatile memory = static_cast<char*>(space->Allocate(24));
  void* next = space->Allocate(24);
  for (void* freed : {static_cast<void*>(memory), next}) {
    EXPECT_DEATH(
        {
          LogToStandardError();
          memory[24] = '\0';
          space->Free(freed);
        },
        "memory space: .*damaged|use-after-poison");
  }
}

TEST(MemorySpaceDeathTest, WritingToAFreedBlockEndsTheProcess) {
  TestSpace space(10'000);
  void* volatile memory = space->Allocate(100);
  space->Free(memory);
  EXPECT_DEATH(
      {
        LogToStandardError();
        memset(memory, 'x', 100);
        space->Allocate(100);
        space->Allocate(100);
      },
      "memory space: .*damaged|use-after-poison");
}

}  // namespace
}  // namespace platform
