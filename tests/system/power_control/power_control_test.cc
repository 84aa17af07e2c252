#include "system/power_control/power_control.h"

#include <fcntl.h>
#include <unistd.h>

#include "platform/clock.h"
#include "platform/power.h"
#include "support/device.h"
#include "support/device_settings.h"
#include "support/output.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"
#include "system/kernel/process.h"

namespace {

using namespace std::chrono_literals;

class PowerControlTest : public DeviceTest {
 protected:
  PowerControlTest() {
    std::ofstream(device_.user_partition() / "file") << "content";
    PowerControl::AcquireHDD("Start");
    PowerControl::Update();
    PowerControl::ReleaseHDD("Start");
  }

  bool FileExists() {
    struct stat status;
    return kroKernelStat("/user/file", &status) == 0;
  }
  int32_t DiskPower() {
    int32_t status = -1;
    platform::GetUsbStatus(platform::kDisk, &status);
    return status;
  }
};

TEST_F(PowerControlTest, KeepsTheDiskWhileItIsHeldAndThirtyOneSecondsLonger) {
  EXPECT_EQ(PowerControl::AcquireHDD("Updater"), 1);
  EXPECT_EQ(PowerControl::AcquireHDD("Updater"), 2);
  EXPECT_EQ(PowerControl::ReleaseHDD("Updater"), 1);
  platform::PassTime(100s);
  PowerControl::Update();
  EXPECT_TRUE(FileExists());

  EXPECT_EQ(PowerControl::ReleaseHDD("Updater"), 0);
  platform::PassTime(30s);
  PowerControl::Update();
  EXPECT_TRUE(FileExists());
  platform::PassTime(1s);
  PowerControl::Update();
  EXPECT_FALSE(FileExists());
  EXPECT_EQ(DiskPower(), 0);

  EXPECT_EQ(PowerControl::AcquireHDD("YnManager"), 1);
  EXPECT_TRUE(FileExists());
  EXPECT_EQ(DiskPower(), 1);
}

TEST_F(PowerControlTest, KeepsTheDiskOnWhileAFileIsOpen) {
  for (const char* path : {"/user/file", "/ryx_user/file"}) {
    SCOPED_TRACE(path);
    std::ofstream(device_.ryx_user_partition() / "file") << "content";
    const int32_t file = kroKernelOpen(path, O_RDONLY, 0);
    ASSERT_GE(file, 0);
    platform::PassTime(31s);
    PowerControl::Update();
    // The disk stays on, so both partitions must be mounted.
    EXPECT_EQ(DiskPower(), 1);
    EXPECT_TRUE(FileExists());

    kroKernelClose(file);
    PowerControl::Update();
    EXPECT_EQ(DiskPower(), 0);
    EXPECT_FALSE(FileExists());
    PowerControl::AcquireHDD("YnManager");
    PowerControl::ReleaseHDD("YnManager");
  }
}

TEST_F(PowerControlTest, RecoversWhenTheDiskFailed) {
  // The disk can't be switched off. It can still be used, and the next update tries again.
  platform::FailPowerCall(platform::PowerCall::kRequestDiskSmart, platform::kInputOutput);
  platform::PassTime(31s);
  PowerControl::Update();
  EXPECT_TRUE(FileExists());
  platform::FailPowerCall(platform::PowerCall::kRequestDiskSmart, 0);
  PowerControl::Update();
  EXPECT_EQ(DiskPower(), 0);

  // The disk can't be switched on. Whoever holds it now finds no files, but the next holder does.
  platform::FailPowerCall(platform::PowerCall::kSetDiskPower, platform::kInputOutput);
  EXPECT_EQ(PowerControl::AcquireHDD("Updater"), 1);
  platform::FailPowerCall(platform::PowerCall::kSetDiskPower, 0);
  PowerControl::ReleaseHDD("Updater");
  platform::PassTime(31s);
  PowerControl::Update();
  PowerControl::AcquireHDD("Updater");
  EXPECT_TRUE(FileExists());
  EXPECT_EQ(DiskPower(), 1);
}

TEST_F(PowerControlTest, TellsModulesApartByThirtyOneCharacters) {
  const std::string same(31, 'x');
  EXPECT_EQ(PowerControl::AcquireHDD((same + "a").c_str()), 1);
  EXPECT_EQ(PowerControl::AcquireHDD((same + "b").c_str()), 2);
  EXPECT_EQ(PowerControl::AcquireHDD(""), -1);
  EXPECT_EQ(PowerControl::AcquireHDD(nullptr), -1);
  EXPECT_EQ(PowerControl::ReleaseHDD("never"), -1);
  EXPECT_EQ(PowerControl::ReleaseHDD("Start"), -1);

  // There are 64 slots. "Start" and the name above keep theirs.
  for (int i = 0; i < 62; ++i) EXPECT_EQ(PowerControl::AcquireHDD(std::to_string(i).c_str()), 1);
  EXPECT_EQ(PowerControl::AcquireHDD("one more"), -1);
  EXPECT_EQ(PowerControl::AcquireHDD("Start"), 1);
}

TEST_F(PowerControlTest, LeavesTheDiskAloneOnceTheShutdownHasBegun) {
  PowerControl::PrepareShutdown();
  platform::PassTime(31s);
  PowerControl::Update();
  EXPECT_EQ(PowerControl::UnmountHddIfPossible(), 0);
  EXPECT_TRUE(FileExists());
}

TEST_F(PowerControlTest, ReportsEveryHolderOnceAMinute) {
  WriteSettings(device_, "UsbPower = 1\nTimeZone = 99\n");
  kroKernelRyxInit();
  PowerControl::Init();
  PowerControl::AcquireHDD("Updater");
  PowerControl::AcquireHDD("YnManager");
  PowerControl::AcquireHDD("YnManager");

  platform::PassTime(60s);
  const std::string report = CapturedOutput(PowerControl::Update);
  EXPECT_NE(report.find(" +0530\n"
                        "[KroPowerControl]  USB Charging: on\n"
                        "[KroPowerControl]  HDD Mounting: on\n"
                        "[KroPowerControl]   module: Updater, refCount: 1\n"
                        "[KroPowerControl]   module: YnManager, refCount: 2\n"),
            std::string::npos)
      << report;
  EXPECT_EQ(CapturedOutput(PowerControl::Update).find("Report"), std::string::npos);
}

TEST_F(PowerControlTest, StandbyTestBootsTheMainProcessorAgainAndAgain) {
  WriteSettings(device_, "StandbyTestPattern = 2\nStandbyTestDelay = 60\n");
  kroKernelRyxInit();
  PowerControl::Update();
  EXPECT_EQ(device_.BootRequests(), "") << "the delay counts from the start of the process";
  platform::PassTime(61s);
  const std::string printed = CapturedOutput(PowerControl::Update);
  PowerControl::Update();
  EXPECT_NE(printed.find("[StandbyAcceleratedTest] State transition in 0 seconds (Pattern#2)\n"),
            std::string::npos);
  EXPECT_EQ(device_.BootRequests(), "16\n16\n");
}

}  // namespace
