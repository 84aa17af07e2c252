#include "system/kernel/file.h"

#include <unistd.h>

#include "base/result.h"
#include "support/device.h"

namespace {

using KernelFileTest = DeviceTest;

constexpr int32_t kReadWriteCreateTruncate = 0x602;

TEST_F(KernelFileTest, FailuresCarryTheCoprocessorsErrorNumber) {
  EXPECT_EQ(kroKernelOpen("/ryx_user/missing", 0, 0), base::ErrorCode(0x80020002));
  EXPECT_EQ(kroKernelOpen("/user/file", kReadWriteCreateTruncate, 0600),
            base::ErrorCode(0x8002001e));
  char byte;
  EXPECT_EQ(kroKernelRead(-1, &byte, 1), base::ErrorCode(0x80020009));

  const int32_t file = kroKernelOpen("/ryx_user/file", kReadWriteCreateTruncate, 0600);
  ASSERT_GE(file, 0);
  EXPECT_EQ(static_cast<uint64_t>(kroKernelLseek(file, -1, SEEK_SET)), 0xffffffff80020016u);
  EXPECT_EQ(kroKernelMkdir("/ryx_user/folder", 0700), 0);
  EXPECT_EQ(kroKernelMkdir("/ryx_user/folder/full", 0700), 0);
  EXPECT_EQ(kroKernelRmdir("/ryx_user/folder"), base::ErrorCode(0x80020042));  // Linux: 39
  EXPECT_EQ(kroKernelClose(file), 0);
  EXPECT_EQ(kroKernelClose(file), base::ErrorCode(0x80020009));
}

TEST_F(KernelFileTest, OffsetsBeyondFourGigabytes) {
  constexpr int64_t kFar = int64_t{5} << 30;
  const int32_t file = kroKernelOpen("/ryx_user/file", kReadWriteCreateTruncate, 0600);
  EXPECT_EQ(kroKernelPwrite(file, "far", 3, kFar), 3);
  EXPECT_EQ(kroKernelLseek(file, 0, SEEK_END), kFar + 3);
  char text[4] = {};
  EXPECT_EQ(kroKernelPread(file, text, sizeof text, kFar), 3);
  EXPECT_STREQ(text, "far");

  EXPECT_EQ(kroKernelTruncate("/ryx_user/file", kFar + 1), 0);
  struct stat status;
  EXPECT_EQ(kroKernelFstat(file, &status), 0);
  EXPECT_EQ(status.st_size, kFar + 1);
  EXPECT_EQ(kroKernelClose(file), 0);
}

}  // namespace
