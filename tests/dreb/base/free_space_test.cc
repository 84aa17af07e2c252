// The free space of the engine's partition. The test mounts a file system of a known size, which is
// allowed inside the lab's namespace.
#include <sys/mount.h>

#include "dreb/base/base_fixture.h"
#include "dreb/base/file/file_ut.h"
#include "support/bytes.h"
#include "support/files.h"

namespace oru {
namespace {

class FreeSpaceTest : public EngineBaseTest {
 protected:
  ~FreeSpaceTest() override { umount2(Host("dreb").c_str(), MNT_DETACH); }

  void GiveTheEngine(uint64_t blocks) {
    umount2(Host("dreb").c_str(), MNT_DETACH);
    const std::string size = "size=" + std::to_string(blocks * 4096);
    ASSERT_EQ(mount("tmpfs", Host("dreb").c_str(), "tmpfs", 0, size.c_str()), 0);
  }
};

TEST_F(FreeSpaceTest, AThousandMillionBytesAreKeptBack) {
  uint64_t bytes = 1;
  GiveTheEngine(244140);
  EXPECT_EQ(Code(OruFileUT::CheckUserFreeSpace()), 0x80990039);
  EXPECT_TRUE(OruFileUT::getAvailableFreeSpace(bytes) == 0 && bytes == 0);
  GiveTheEngine(244141);
  EXPECT_EQ(OruFileUT::CheckUserFreeSpace(), 0);
  EXPECT_TRUE(OruFileUT::getAvailableFreeSpace(bytes) == 0 && bytes == 1536);
}

TEST_F(FreeSpaceTest, ACopyToAnotherDiskLeavesNoTargetWhenThatIsFull) {
  GiveTheEngine(10);
  WriteFile(Host("fits"), RandomBytes(40000));
  EXPECT_EQ(OruFileUT::copy("/user/fits", "/user/dreb/to"), 0);
  EXPECT_TRUE(ReadFile(Host("dreb/to")) == RandomBytes(40000));
  WriteFile(Host("from"), std::string(50000, 'x'));
  EXPECT_EQ(OruFileUT::copy("/user/from", "/user/dreb/to"), -1);
  EXPECT_FALSE(std::filesystem::exists(Host("dreb/to")));
}

}  // namespace
}  // namespace oru
