#include "net/libnet/pool.h"

#include <algorithm>
#include <cstring>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "net/libnet/started.h"

namespace net {
namespace {

using Pools = StartedTest;

Pool& Named(int32_t id) {
  base::Lock hold(library_lock);
  return *libnet_pool_get(id);
}

TEST_F(Pools, AreLimitedInSizeNameAndNumber) {
  EXPECT_EQ(Code(kroNetPoolCreate("x", 4095, 0)), 0x80410116);
  EXPECT_EQ(Code(kroNetPoolCreate(std::string(32, 'x').c_str(), 4096, 0)), 0x8041013f);
  for (int32_t id = 3000; id < 3032; ++id) {
    EXPECT_EQ(kroNetPoolCreate(std::string(31, 'x').c_str(), 4096, 0), id);
  }
  EXPECT_EQ(Code(kroNetPoolCreate("x", 4096, 0)), 0x80410117);
  EXPECT_EQ(kroNetPoolDestroy(3007), 0);
  EXPECT_EQ(kroNetPoolCreate("x", 4096, 0), 3007);
}

TEST_F(Pools, StayWhileABlockIsInUse) {
  const int32_t id = kroNetPoolCreate("x", 4096, 0);
  auto block = MakeInPool<int>(Named(id));
  EXPECT_EQ(Code(kroNetPoolDestroy(id)), 0x80410142);
  block.reset();
  EXPECT_EQ(kroNetPoolDestroy(id), 0);
  for (int32_t none : {id, 2999, 3032}) EXPECT_EQ(Code(kroNetPoolDestroy(none)), 0x80410109);
}

TEST(MainPool, CountsEveryByteAndTakesTheLowestBlockThatFits) {
  Pool& pool = libnet_pool_get_main();
  void* const first = kroNetMemoryAllocate(1, 0);
  EXPECT_EQ(pool.usage().free_bytes, 32767 - 24);
  void* const second = kroNetMemoryAllocate(100, 0);
  kroNetMemoryFree(first);
  auto* const zeroed = static_cast<uint64_t*>(kroNetMemoryAllocate(8, 2));
  EXPECT_EQ(zeroed, first);
  EXPECT_EQ(*zeroed, 0u);
  kroNetMemoryFree(second);
  kroNetMemoryFree(zeroed);
  EXPECT_EQ(pool.usage().free_bytes, 32767);
  EXPECT_EQ(pool.usage().least_free_bytes, 32767 - 24 - 120);

  for (int32_t size : {0, -1, 32745, INT32_MAX - 8, INT32_MAX - 3, INT32_MAX}) {
    EXPECT_EQ(kroNetMemoryAllocate(size, 0), nullptr) << size;
  }
}

TEST(MainPool, IsOnePieceAgainAfterAnyUse) {
  const auto churn = [](char mark) {
    std::mt19937 random(mark);
    std::vector<std::span<char>> blocks(24);
    for (int step = 0; step < 20000; ++step) {
      std::span<char>& block = blocks[random() % blocks.size()];
      ASSERT_EQ(std::ranges::count(block, mark), std::ssize(block));
      kroNetMemoryFree(block.data());
      const size_t size = 1 + random() % 900;
      auto* const memory = static_cast<char*>(kroNetMemoryAllocate(static_cast<int32_t>(size), 0));
      block = {memory, memory == nullptr ? 0 : size};
      std::ranges::fill(block, mark);
    }
    for (std::span<char> block : blocks) kroNetMemoryFree(block.data());
  };
  {
    const std::jthread threads[] = {std::jthread(churn, 'a'), std::jthread(churn, 'b'),
                                    std::jthread(churn, 'c')};
  }
  EXPECT_EQ(libnet_pool_get_main().usage().free_bytes, 32767);
  EXPECT_NE(kroNetMemoryAllocate(32744, 0), nullptr);
}

}  // namespace
}  // namespace net
