// Tests of heaps, objects, lists and rings.
#include <unistd.h>

#include <random>

#include "support/code.h"
#include "support/output.h"
#include "yn/ynext/memory/heap.h"
#include "yn/ynext/memory/list.h"
#include "yn/ynext/memory/ref_object.h"
#include "yn/ynext/memory/ring_buf.h"
#include "yn/ynext/test_allocator.h"

namespace kro::yn {
namespace {

using testing::ElementsAre;

TEST(Heap, TheGlobalOneIsThereFromTheFirstStartToTheLastEnd) {
  EXPECT_EQ(_kroYnMallocImpl(1), nullptr);
  ASSERT_EQ(kroYnArchInit(), 0);
  char* kept = _kroYnStrndupImpl("abcdef", 3);
  ASSERT_EQ(kroYnArchInit(), 0);
  kroYnArchTerm();
  kept = static_cast<char*>(_kroYnReallocImpl(kept, 500'000));
  EXPECT_STREQ(kept, "abc");
  EXPECT_THROW(std::pmr::string(600'000, 'x', kroYnGlobalHeapGetResource()), std::bad_alloc);
  kroYnArchTerm();
  EXPECT_EQ(kroYnGlobalHeapGetAllocatorEx()->Allocate(1), nullptr);
}

TEST(Heap, ThreadsShareOneAndLeaveItEmpty) {
  KroYnMemoryHeap heap;
  EXPECT_EQ(Code(kroYnMemoryHeapInit(&heap, 8, "small")), 0x8055800a);
  EXPECT_EQ(heap.memory.address, nullptr);
  ASSERT_EQ(kroYnMemoryHeapInit(&heap, 65536, "test"), 0);
  KroYnAllocator allocator;
  kroYnMemoryHeapGetAllocator(&heap, &allocator);
  const auto churn = [&] {
    for (int size = 1; size < 2000; ++size) EXPECT_NE(AllocateBuffer(&allocator, size), nullptr);
  };
  std::thread other(churn);
  churn();
  other.join();
  uint32_t stat[3];
  ASSERT_EQ(kroYnHeapGetStat(&heap.heap, stat), 0);
  EXPECT_EQ(stat[2], 0u);
  kroYnMemoryHeapDestroy(&heap);
}

struct Counted : RefObject {
  explicit Counted(int* alive_count) : alive(alive_count) { ++*alive; }
  ~Counted() override { --*alive; }
  int* alive;
  IntrusivePtr<Counted> next;
};

TEST(Object, WithoutMemoryNoConstructorRuns) {
  TestAllocator allocator(0);
  int alive = 0;
  EXPECT_EQ(new (allocator) Counted(&alive), nullptr);
  EXPECT_EQ(alive, 0);
}

TEST(Object, GoesBackToItsRecordWithItsLastPointer) {
  TestAllocator first, second;
  int alive = 0;
  IntrusivePtr<Counted> head(new (first) Counted(&alive));
  head->next = new (second) Counted(&alive);
  head = head->next;  // `next` is in the object that this destroys
  EXPECT_EQ(alive, 1);
  EXPECT_EQ(first.blocks, 0);
  const IntrusivePtr<RefObject> copy = head;
  head.reset();
  EXPECT_EQ(second.blocks, 1);
}

TEST(List, StaysAsItWasWithoutMemory) {
  TestAllocator allocator(2);
  List<int> list(&allocator);
  EXPECT_NE(list.push_back(1), nullptr);
  EXPECT_NE(list.push_back(2), nullptr);
  EXPECT_EQ(list.push_back(3), nullptr);
  EXPECT_THAT(std::vector(list.begin(), list.end()), ElementsAre(1, 2));
}

TEST(Assertion, SaysWhereItFailed) {
  const auto erase_the_end = [] {
    LogToStandardError();
    List<int> list(kroYnGlobalHeapGetAllocator());
    list.erase(list.end());
  };
  EXPECT_DEATH(erase_the_end(), R"(Assertion in erase\(.*list.h:[0-9]+\): ASSERT\(position != )");
}

TEST(RingBuf, BehavesAsAQueueOfBytesWhileItGrows) {
  TestAllocator allocator;
  std::mt19937 random(1);
  for (int round = 0; round < 300; ++round) {
    RingBufMemory ring(&allocator);
    uint32_t capacity = 1 + random() % 8;
    ASSERT_EQ(ring.Init(capacity), 0);
    std::string model;
    for (int step = 0; step < 40; ++step) {
      std::string bytes(1 + random() % 6, '\0');
      const uint32_t size = bytes.size();
      if (const int choice = random() % 9; choice == 0) {
        ASSERT_EQ(ring.Expand(size), 0);
        capacity += size;
      } else if (choice < 5) {
        for (char& byte : bytes) byte = static_cast<char>(random());
        const bool fits = model.size() + size <= capacity;
        ASSERT_EQ(Code(ring.Write(bytes.data(), size)), fits ? 0 : 0x80559e0a);
        if (fits) model += bytes;
      } else if (size > model.size()) {
        ASSERT_EQ(Code(ring.Read(bytes.data(), size)), 0x80559e0b);
      } else {
        ASSERT_EQ(ring.Peek(model.size() - size, bytes.data(), size), 0);
        ASSERT_TRUE(model.ends_with(bytes));
        ASSERT_EQ(ring.Read(bytes.data(), size), 0);
        ASSERT_TRUE(model.starts_with(bytes));
        model.erase(0, size);
      }
    }
  }
}

TEST(RingBuf, RefusesWhatWouldWrapAndRewindsWhenEmpty) {
  TestAllocator allocator(1);
  RingBufMemory ring(&allocator);
  ASSERT_EQ(ring.Init(8), 0);
  ASSERT_EQ(ring.Write("abcdef", 6), 0);
  char byte;
  EXPECT_EQ(Code(ring.Peek(2, &byte, UINT32_MAX)), 0x80559e0a);
  EXPECT_EQ(Code(ring.Expand(8)), 0x80559e09);
  uint32_t size;
  EXPECT_EQ(*ring.CheckoutForRead(&size), 'a');
  ring.CheckinForRead(size);
  ring.CheckoutForWrite(&size);
  EXPECT_EQ(size, 8u);
}

}  // namespace
}  // namespace kro::yn
