/*
 * Checks the XML library's memory functions, and the buffers and attributes built on them, against
 * an allocator that counts and can refuse. The fixture installs that allocator before the test
 * body runs; afterwards it takes it out and expects a block count of 0, so a leak fails the test.
 * Tests set `calls_left` to choose when memory runs out, and read `sizes` and `blocks` to see what
 * was asked for. The table of result codes at the end needs no allocator.
 */
#include "common_lib/xml/core/memory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/buffer.h"

namespace kro::zHro {
namespace {

using base::ErrorCode;
using testing::ElementsAre;

class TestAllocator final : public MemAllocator {
 public:
  void* Malloc(size_t size, void* userData) override {
    EXPECT_EQ(userData, this);
    // The count goes on below zero, so once a call is refused, later ones are refused too until a
    // test sets a new count.
    if (calls_left-- <= 0) return nullptr;
    sizes.push_back(size);
    ++blocks;
    return malloc(size);
  }
  void Free(void* memory, void* userData) override {
    EXPECT_EQ(userData, this);
    --blocks;
    free(memory);
  }

  std::vector<size_t> sizes;
  int64_t calls_left = INT64_MAX;
  int64_t blocks = 0;
};

class XmlMemoryTest : public testing::Test {
 protected:
  XmlMemoryTest() { SetAllocator(&allocator_, &allocator_); }
  ~XmlMemoryTest() override {
    // The locals of the test body are gone by now, so a block that is still counted has leaked.
    SetAllocator(nullptr, nullptr);
    EXPECT_EQ(allocator_.blocks, 0);
  }

  TestAllocator allocator_;
};

TEST_F(XmlMemoryTest, AsksTheAllocatorForEveryBlock) {
  void* empty = zHroMemAlloc(0);
  void* block = zHroMemAlloc(100);
  EXPECT_NE(empty, nullptr);
  EXPECT_NE(empty, block);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % alignof(std::max_align_t), 0u);
  // A block costs 32 bytes more than was asked for: 100 becomes 132. A request for 0 still takes
  // 36, which gives it an address of its own.
  EXPECT_THAT(allocator_.sizes, ElementsAre(36, 132));
  zHroMemFree(empty);
  zHroMemFree(block);
  zHroMemFree(nullptr);

  // SIZE_MAX would wrap if 32 were added, SIZE_MAX - 40 would not. These sizes must be refused
  // before the allocator is asked, so `sizes` stays at two entries.
  for (size_t size : {size_t{0x7FFFFFFF}, SIZE_MAX, SIZE_MAX - 40}) {
    EXPECT_EQ(zHroMemAlloc(size), nullptr);
  }
  EXPECT_EQ(allocator_.sizes.size(), 2u);
}

TEST_F(XmlMemoryTest, GivesBlocksBackWhereTheyCameFrom) {
  void* first = zHroMemAlloc(1);
  SetAllocator(nullptr, nullptr);
  void* second = zHroMemAlloc(1);
  SetAllocator(&allocator_, &allocator_);
  void* third = zHroMemAlloc(1);
  EXPECT_EQ(allocator_.blocks, 2);
  // `second` came from the default allocator. Freeing it must not lower this count, although
  // `allocator_` is the current one again.
  zHroMemFree(second);
  EXPECT_EQ(allocator_.blocks, 2);
  zHroMemFree(first);
  zHroMemFree(third);
}

TEST_F(XmlMemoryTest, CountsNoInstanceWithoutMemory) {
  allocator_.calls_left = 0;
  EXPECT_EQ(IncrementInstanceCount(), ErrorCode(0x80851000));
  // A second failure shows that the first one wasn't counted as an instance.
  EXPECT_EQ(IncrementInstanceCount(), ErrorCode(0x80851000));
  allocator_.calls_left = 1;
  EXPECT_EQ(IncrementInstanceCount(), 0);
  DecrementInstanceCount();
}

TEST_F(XmlMemoryTest, KeepsABufferThatCannotGrow) {
  zhro::Buffer buffer;
  ASSERT_TRUE(buffer.Append("abc"));
  const size_t capacity = buffer.capacity();
  allocator_.calls_left = 0;
  EXPECT_FALSE(buffer.Append(std::string(capacity, 'x')));
  EXPECT_FALSE(buffer.Reserve(capacity + 1));
  EXPECT_EQ(buffer.view(), "abc");
  EXPECT_EQ(buffer.capacity(), capacity);

  // The buffer appends a part of itself, which must survive the move to a larger block. The text
  // grows from "abc" to "abcbc" and then "abcbcbcbc", so from n to 2n - 1 bytes.
  allocator_.calls_left = 100;
  while (buffer.size() < 1000) ASSERT_TRUE(buffer.Append(buffer.view().substr(1)));
  EXPECT_TRUE(buffer.view().starts_with("abcbcbcbc"));
}

TEST_F(XmlMemoryTest, KeepsAttributesInOrderAndApart) {
  zHroAttrList list;
  for (int i = 0; i < 40; ++i) {
    EXPECT_EQ(list.AddAttribute("name" + std::to_string(i), std::string(20 * i, 'v')), 0);
  }
  EXPECT_EQ(list.AddAttribute("", "v"), ErrorCode(0x80850002));
  EXPECT_EQ(list.AddAttribute("name7", "v"), ErrorCode(0x8085002A));
  allocator_.calls_left = 0;
  EXPECT_EQ(list.AddAttribute("other", "v"), ErrorCode(0x80850000));
  allocator_.calls_left = INT64_MAX;

  zHroAttrList copy;
  ASSERT_EQ(copy.Initialize(list), 0);
  list.Clear();
  EXPECT_EQ(list.GetLength(), 0);
  ASSERT_EQ(copy.GetLength(), 40);
  EXPECT_STREQ(copy.GetAttribute(39)->GetName(), "name39");
  EXPECT_EQ(copy.GetAttribute("name39")->GetValueLength(), 780);
  // "name" is the beginning of each stored name, so a lookup that compared only prefixes would
  // find something here.
  EXPECT_EQ(copy.GetAttribute("name"), nullptr);
  EXPECT_EQ(copy.GetAttribute(40), nullptr);
  EXPECT_EQ(copy.GetAttribute(-1), nullptr);
}

TEST_F(XmlMemoryTest, KeepsAnAttributeThatCannotGrow) {
  zHroAttr attr;
  EXPECT_STREQ(attr.GetValue(), "");
  ASSERT_EQ(attr.setValue("abc"), 0);
  allocator_.calls_left = 0;
  const std::string too_long(100000, 'x');
  EXPECT_EQ(attr.appendValue(too_long), ErrorCode(0x80850000));
  EXPECT_STREQ(attr.GetValue(), "abc");
  // Unlike a failed append, a failed set loses the old value and leaves an empty one.
  EXPECT_EQ(attr.setValue(too_long), ErrorCode(0x80850000));
  EXPECT_STREQ(attr.GetValue(), "");
}

TEST(XmlResultTest, HasAFormForTheSecondInterface) {
  const struct {
    uint32_t code;
    uint32_t translated;
  } kCases[] = {
      {0, 0},
      {0x00850000, 0x00851002},
      {0x00850005, 0x00851000},
      {0x80850000, 0x80851000},
      {0x8085002A, 0x8085102A},
      {0x8085002B, 0x80851003},
      {0x80850100, 0x00851001},
      {0x80850101, 0x80851101},
      {0x80850210, 0x80851210},
      {0x80850300, 0x80851300},
      {0x80850503, 0x80851503},
      {0x80850700, 0x80851003},
  };
  // Many codes just gain 0x1000, as 0x8085002A does. The others need a case of their own:
  // 0x80850100 even loses its top bit.
  for (const auto& [code, translated] : kCases) {
    EXPECT_EQ(zHResultToResult_t(ErrorCode(code)), ErrorCode(translated)) << std::hex << code;
  }
}

}  // namespace
}  // namespace kro::zHro
