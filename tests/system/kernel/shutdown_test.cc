#include "system/kernel/shutdown.h"

#include <signal.h>
#include <sys/resource.h>

#include <thread>
#include <vector>

#include "base/result.h"
#include "base/text.h"
#include "support/device.h"
#include "support/output.h"
#include "support/system_calls.h"

namespace {

using ShutdownTest = DeviceTest;

TEST_F(ShutdownTest, RecordsTheCauseAndTheDataOfABoot) {
  struct {
    int32_t user_id;
    char operation[32];
  } download = {0x10000001, {}};
  static_assert(sizeof download == 36);
  base::CopyPadded(download.operation, "cancel");

  const std::string printed = CapturedOutput([&] {
    EXPECT_EQ(kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_UPDATE), 0);
  });
  EXPECT_EQ(printed, "[ryx shutdown] boot MainSoC. (cause 0x8, data 0x00000000 0 byte)\n");
  EXPECT_EQ(kroKernelShutdownEx(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_REMOTE_DOWNLOAD,
                                sizeof download, &download),
            0);
  EXPECT_EQ(device_.BootRequests(), "8\n16 0100001063616e63656c" + std::string(52, '0') + "\n");
}

TEST_F(ShutdownTest, ABootIsRecordedBeforeAnythingIsPrinted) {
  const auto log = std::filesystem::read_symlink("/proc/self/fd/1");
  std::vector<std::string> written;
  const auto note = [&](const SystemCall& call) {
    const auto file = call.File();
    if (file == log || file.filename() == "boot_requests") written.push_back(file.filename());
    return 0;
  };
  InterceptCalls({SYS_write}, note, [] {
    EXPECT_EQ(kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_UPDATE), 0);
  });
  ASSERT_GE(written.size(), 2u);
  EXPECT_EQ(written[0], "boot_requests");
}

TEST_F(ShutdownTest, ABootIsRecordedThoughLinuxRefusesItOnce) {
  int refusals = 1;
  const auto refuse = [&](const SystemCall&) { return refusals-- > 0 ? ENOMEM : 0; };
  InterceptCalls({SYS_fsync}, refuse, [] { EXPECT_EQ(kroKernelShutdown(1, 8), 0); });
  EXPECT_EQ(device_.BootRequests(), "8\n");
}

TEST_F(ShutdownTest, RefusesWithoutARecord) {
  const std::string printed = CapturedOutput([&] {
    EXPECT_EQ(kroKernelShutdown(3, 16), base::ErrorCode(0x80020016));
    EXPECT_EQ(kroKernelShutdown(-1, 0), base::ErrorCode(0x80020016));
  });
  EXPECT_EQ(printed,
            "[ryx shutdown] Error (howto=3, wakeup_cause=0x10, ret=0x80020016)\n"
            "[ryx shutdown] Error (howto=-1, wakeup_cause=0x0, ret=0x80020016)\n");
  EXPECT_EQ(kroKernelShutdownEx(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, 4, 4, nullptr),
            base::ErrorCode(0x8002000e));
  EXPECT_EQ(device_.BootRequests(), "");

  std::filesystem::create_directory(device_.folder() / "boot_requests");
  for (int32_t howto : {0, 1, 2}) {
    EXPECT_EQ(kroKernelShutdown(howto, 0), base::ErrorCode(0x80020015)) << howto;
  }
}

TEST_F(ShutdownTest, AFullDiskLeavesNoPartOfALine) {
  const char data[36] = {};
  const auto request = [&] { return kroKernelShutdownEx(1, 16, sizeof data, data); };
  EXPECT_EQ(request(), 0);
  const std::string before = device_.BootRequests();

  signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit full = {before.size() + 10, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_EQ(request(), base::ErrorCode(0x8002001c));
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(device_.BootRequests(), before);
  EXPECT_EQ(request(), 0);
  EXPECT_EQ(device_.BootRequests(), before + before);
}

TEST_F(ShutdownTest, HaltAndRebootEndTheProcess) {
  const auto ends_well = testing::ExitedWithCode(0);
  EXPECT_EXIT(kroKernelShutdown(KRO_KERNEL_SHUTDOWN_POWER_OFF, 0), ends_well, "");
  EXPECT_EXIT(kroKernelShutdown(KRO_KERNEL_SHUTDOWN_REBOOT, 0), ends_well, "");
  EXPECT_EQ(device_.BootRequests(), "halt\nreboot\n");
}

TEST_F(ShutdownTest, RequestsOfManyThreadsStandOneAfterTheOther) {
  constexpr int kThreads = 8;
  constexpr int kRequests = 5;
  std::vector<std::thread> threads;
  std::string longest(UINT16_MAX, 'x');
  for (int i = 0; i < kThreads; ++i) {
    threads.emplace_back([&] {
      for (int j = 0; j < kRequests; ++j) {
        EXPECT_EQ(kroKernelShutdownEx(1, 4, UINT16_MAX, longest.data()), 0);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();

  std::string line = "4 ";
  for (size_t i = 0; i < longest.size(); ++i) line += "78";
  std::ifstream file(device_.folder() / "boot_requests");
  int lines = 0;
  for (std::string recorded; std::getline(file, recorded); ++lines) ASSERT_TRUE(recorded == line);
  EXPECT_EQ(lines, kThreads * kRequests);
}

}  // namespace
