#include "system/kernel/file.h"

#include <unistd.h>

#include "base/result.h"
#include "support/code.h"
#include "support/device.h"
#include "system/kernel/memory.h"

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

TEST_F(KernelFileTest, AReadOnlyPartitionLooksAtThePathFirst) {
  WriteFile(device_.user_partition() / "folder/file", "text");
  EXPECT_EQ(Code(kroKernelMkdir("/user/folder", 0700)), 0x80020011);
  EXPECT_EQ(Code(kroKernelMkdir("/user/missing/new", 0700)), 0x80020002);
  EXPECT_EQ(Code(kroKernelMkdir("/user/folder/new/", 0700)), 0x8002001e);
  EXPECT_EQ(Code(kroKernelOpen("/user/missing", 2, 0)), 0x80020002);
  EXPECT_EQ(Code(kroKernelUnlink("/user/missing")), 0x80020002);
  const base::Descriptor file(kroKernelOpen("/user/folder/file", 0, 0));
  EXPECT_EQ(Code(kroKernelFchmod(file.get(), 0)), 0x8002001e);
  EXPECT_EQ(Code(kroKernelFutimes(file.get(), nullptr)), 0x8002001e);
  EXPECT_EQ(Code(kroKernelUtimes("/user/folder/file", nullptr)), 0x8002001e);
}

TEST_F(KernelFileTest, FlagsAreTheCoprocessors) {
  const base::Descriptor file(kroKernelOpen("/ryx_user/file", kReadWriteCreateTruncate, 0600));
  ASSERT_EQ(kroKernelWrite(file.get(), "ab", 2), 2);
  ASSERT_EQ(kroKernelFcntl(file.get(), 4, 0x8), 0);
  EXPECT_EQ(kroKernelFcntl(file.get(), 3, 0), 0x2 | 0x8);
  ASSERT_EQ(kroKernelLseek(file.get(), 0, SEEK_SET), 0);
  ASSERT_EQ(kroKernelWrite(file.get(), "c", 1), 1);

  void* address = nullptr;
  ASSERT_EQ(kroKernelMmap(nullptr, 3, 3, 0x1, file.get(), 0, &address), 0);
  *static_cast<char*>(address) = 'A';
  EXPECT_EQ(kroKernelMsync(address, 3, 0), 0);
  EXPECT_EQ(kroKernelMunmap(address, 3), 0);
  EXPECT_EQ(ReadFile(device_.ryx_user_partition() / "file"), "Abc");
  EXPECT_EQ(kroKernelMmap(nullptr, 3, 3, 0x1002, -1, 0, &address), 0);

  const timeval times[] = {{1, 0}, {2, 0}};
  ASSERT_EQ(kroKernelUtimes("/ryx_user/file", times), 0);
  struct stat status;
  ASSERT_EQ(kroKernelFstat(file.get(), &status), 0);
  EXPECT_EQ(status.st_mtime, 2);
}

}  // namespace
