// Tests what the functions of this layer do when the process has no memory left.
#include <fstream>

#include "support/device.h"
#include "support/failing_new.h"
#include "support/output.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"
#include "system/kernel/mount.h"
#include "system/kernel/shutdown.h"
#include "system/kernel/threads.h"

namespace {

using WithoutMemoryTest = DeviceTest;

TEST_F(WithoutMemoryTest, EveryCallGivesACodeAndThenWorks) {
  const auto in_root = [this](const std::string& path) { return device_.folder() / "root" / path; };
  std::ofstream(in_root("a file whose name is not short")) << "text";
  std::filesystem::create_directory(in_root("a partition of the disk"));
  struct stat status;
  pthread_t thread;
  const std::function<int32_t()> kCalls[] = {
      [&] { return kroKernelStat("/a file whose name is not short", &status); },
      [&] { return kroKernelRename("/a file whose name is not short", "/another long name"); },
      [&] { return kroKernelChmod("/another long name", 0600); },
      [&] {
        return kroKernelMount("ufs", "/a mount point", "/a partition of the disk", 0, nullptr);
      },
      [&] { return kroKernelUmount("/a mount point", 0); },
      [&] {
        return kroPthreadCreate(
            &thread, nullptr, [](void* nothing) { return nothing; }, nullptr, "thread");
      },
      [&] { return kroPthreadJoin(thread, nullptr); },
      [&] { return kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_UPDATE); },
  };
  for (const auto& call : kCalls) {
    EXPECT_EQ(WithEverMoreMemory(call, kroKernelError(platform::kNoMemory)), 0) << &call - kCalls;
  }
  EXPECT_EQ(device_.BootRequests(), "8\n");
}

}  // namespace
