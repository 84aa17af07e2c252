#include "system/kernel/mount.h"

#include <functional>

#include "support/device.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"
#include "system/kernel/time.h"

namespace {

int sleeps = 0;
std::function<void()> on_sleep = [] {};

}  // namespace

// Takes the place of the library's own: no test waits for half a minute.
int32_t kroKernelUsleep(uint32_t microseconds) {
  EXPECT_EQ(microseconds, 100'000u);
  ++sleeps;
  on_sleep();
  return 0;
}

namespace {

constexpr int32_t kTimedOut = base::ErrorCode(0x8002003c);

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
  // One poll before each sleep, and one after the last.
  EXPECT_EQ(MountAfter(250), kTimedOut);
  EXPECT_EQ(sleeps, 3);
  sleeps = 0;
  EXPECT_EQ(MountAfter(30'000), kTimedOut);
  EXPECT_EQ(sleeps, 300);
  EXPECT_FALSE(IsMounted());

  sleeps = 0;
  on_sleep = [this] {
    if (sleeps == 300) std::filesystem::create_directory(device_.folder() / "root/dev/late");
  };
  EXPECT_EQ(MountAfter(30'000), 0);
  EXPECT_EQ(sleeps, 300);
  EXPECT_TRUE(IsMounted());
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
  EXPECT_EQ(sleeps, 0);
}

TEST_F(KernelMountTest, RefusesNullPointers) {
  testing::internal::CaptureStdout();
  for (int null = 0; null < 3; ++null) {
    const char* texts[] = {"ufs", "/late", "/dev/late"};
    texts[null] = nullptr;
    EXPECT_EQ(kroKernelMount(texts[0], texts[1], texts[2], 0, nullptr),
              base::ErrorCode(0x80020016));
  }
  const std::string line = "[mount] Invalid parameter. (null pointer)\n";
  EXPECT_EQ(testing::internal::GetCapturedStdout(), line + line + line);
}

}  // namespace
