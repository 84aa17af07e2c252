#include "yn_manager/data/memory.h"

#include "support/code.h"
#include "support/output.h"

namespace KroYnManager {
namespace {

TEST(ManagerMemory, ServesOnlyWhileItsOneSlotExists) {
  EXPECT_EQ(Code(_kroYnManagerCreateMemoryFromKernel(1, 0x4000, "heap")), 0x80550003);
  for (int life = 0; life < 2; ++life) {
    ASSERT_EQ(_kroYnManagerCreateMemoryFromKernel(0, 0x4000, "heap"), 0);
    EXPECT_EQ(Code(_kroYnManagerCreateMemoryFromKernel(0, 0x4000, "heap")), 0x80550001);
    EXPECT_EQ(_kroYnManagerMallocImpl(1, 16), nullptr);
    EXPECT_EQ(_kroYnManagerGetYnMemAllocator(0), &Allocator());
    Allocator().Free(Allocator().Reallocate(Allocator().Allocate(100), 3000));
    EXPECT_EQ(GetMemoryUse().now, 0u);
    EXPECT_GE(GetMemoryUse().peak, 3000u);
    ASSERT_EQ(_kroYnManagerDestroyMemory(0), 0);
  }
  EXPECT_EQ(Code(_kroYnManagerDestroyMemory(0)), 0x80550002);
  EXPECT_EQ(_kroYnManagerGetYnMemAllocator(0), nullptr);
  EXPECT_EQ(CapturedOutput([] { _kroYnManagerDefaultMallocImpl(16); }),
            "[YnMgr\t\t] _kroYnManagerMallocImpl() Not initialized(memType = 0).\n");
}

TEST(ManagerMemory, EndsWhereTheCallersBlockEnds) {
  alignas(16) static char block[0x4000];
  ASSERT_EQ(_kroYnManagerCreateMemoryFromPool(0, sizeof(block), block, "heap"), 0);
  const char* const inside = static_cast<char*>(Memory()->allocate(100));
  EXPECT_TRUE(inside > block && inside < std::end(block));
  EXPECT_THROW(std::ignore = Memory()->allocate(sizeof(block)), std::bad_alloc);
  EXPECT_EQ(_kroYnManagerDestroyMemory(0), 0);
}

}  // namespace
}  // namespace KroYnManager
