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

TEST(MainPool, KnowsHowFullItIsAndWas) {
  Pool& pool = libnet_pool_get_main();
  const int32_t size = pool.usage().free_bytes;
  EXPECT_GE(size, 32768);
  void* const first = kroNetMemoryAllocate(1000, 0);
  memset(first, 1, 1000);
  EXPECT_EQ(pool.usage().free_bytes, size - pool.usage().used_bytes);
  kroNetMemoryFree(first);
  auto* const zeroed = static_cast<char*>(kroNetMemoryAllocate(1000, 2));
  EXPECT_EQ(std::count(zeroed, zeroed + 1000, 0), 1000);
  kroNetMemoryFree(zeroed);
  EXPECT_EQ(pool.usage().used_bytes, 0);
  EXPECT_EQ(pool.usage().free_bytes, size);
  EXPECT_NEAR(pool.usage().least_free_bytes, size - 1000, 16);

  for (int32_t refused : {0, -1, size, INT32_MAX - 3, INT32_MAX}) {
    EXPECT_EQ(kroNetMemoryAllocate(refused, 0), nullptr) << refused;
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
  EXPECT_EQ(libnet_pool_get_main().usage().used_bytes, 0);
  EXPECT_NE(kroNetMemoryAllocate(32744, 0), nullptr);
}

}  // namespace
}  // namespace net
