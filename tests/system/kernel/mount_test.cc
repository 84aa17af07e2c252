#include "system/kernel/mount.h"

#include <future>

#include "support/code.h"
#include "support/device.h"
#include "support/eventually.h"
#include "support/output.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"
#include "system/kernel/time.h"

namespace {

using namespace std::chrono_literals;

class KernelMountTest : public DeviceTest {
 protected:
  static int32_t MountAfter(uint32_t wait_ms) {
    const KroKernelMountOptions options = {wait_ms, 0};
    return kroKernelMount("ufs", "/late", "/dev/late", 0, &options);
  }
  static bool IsMounted() {
    struct stat status;
    return kroKernelStat("/late", &status) == 0;
  }
};

TEST_F(KernelMountTest, WaitsForTheDevice) {
  EXPECT_EQ(Code(MountAfter(1)), 0x8002003c);
  EXPECT_FALSE(IsMounted());

  auto mounted = std::async(std::launch::async, MountAfter, 30'000);
  ASSERT_TRUE(AwaitTimedWait(0ms, 100ms));
  std::filesystem::create_directory(device_.folder() / "root/dev/late");
  platform::PassTime(100ms);
  EXPECT_EQ(mounted.get(), 0);
  EXPECT_TRUE(IsMounted());
}

TEST_F(KernelMountTest, GivesUpOnlyWhenItsTimeIsOver) {
  const platform::Deadline start = platform::Now();
  auto mounted = std::async(std::launch::async, MountAfter, 30'000);
  ASSERT_TRUE(
      PassTimeUntil(100ms, [&] { return mounted.wait_for(0s) == std::future_status::ready; }));
  EXPECT_EQ(Code(mounted.get()), 0x8002003c);
  EXPECT_GE(platform::Now() - start, 30s);
}

TEST_F(KernelMountTest, DoesNotWaitUnasked) {
  constexpr int32_t kNoEntry = base::ErrorCode(0x80020002);
  EXPECT_EQ(MountAfter(0), kNoEntry);
  EXPECT_EQ(kroKernelMount("ufs", "/late", "/dev/late", 0, nullptr), kNoEntry);
  std::filesystem::create_directory(device_.folder() / "root/dev/late");
  EXPECT_EQ(kroKernelMount("ufs", "/late", "/dev/late", 0, nullptr), 0);
  EXPECT_TRUE(IsMounted());
  EXPECT_EQ(kroKernelUmount("/late", 0), 0);
  EXPECT_FALSE(IsMounted());
}

TEST_F(KernelMountTest, RefusesNullPointers) {
  const std::string printed = CapturedOutput([] {
    for (int null = 0; null < 3; ++null) {
      const char* texts[] = {"ufs", "/late", "/dev/late"};
      texts[null] = nullptr;
      EXPECT_EQ(kroKernelMount(texts[0], texts[1], texts[2], 0, nullptr),
                base::ErrorCode(0x80020016));
    }
  });
  const std::string line = "[mount] Invalid parameter. (null pointer)\n";
  EXPECT_EQ(printed, line + line + line);
}

}  // namespace
