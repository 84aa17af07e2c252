// The whole process on the sample device, as a user starts it.
#include <time.h>

#include <thread>

#include "lab/network_lab.h"
#include "support/child_process.h"
#include "support/device.h"
#include "support/device_settings.h"
#include "support/eventually.h"
#include "support/stored_task.h"

namespace {

using namespace std::chrono_literals;

class ProcessTest : public testing::Test {
 protected:
  ProcessTest() {
    std::ifstream settings(LabFile("sample_device/settings"));
    WriteSettingsFile(device_, lab::MakeSettingsFile(settings, lab::SettingsForm::kScrambled));
  }

  TestDevice device_{"clock_shift = 100\n"};
};

TEST_F(ProcessTest, StartsReportsAndStopsByEverySignal) {
  for (int signal : {SIGINT, SIGTERM, SIGUSR2, 31}) {
    SCOPED_TRACE(signal);
    ChildProcess process(RYX_CORE);
    ASSERT_TRUE(process.WaitFor("[KroPowerControl] Periodic Status Report: "));
    process.Signal(signal);
    EXPECT_EQ(process.Wait(), 0);

    size_t position = 0;
    for (const char* line :
         {"[KroRyxCore] hul/release_branches/release_01.610 r53458 (build#276983)\n",
          "[KroRyxCore] KernelRyxInit ", "[KroRyxCore] PowerControl ",
          "[KroRyxCore] KroRyxCoreMain ", "[KroRyxCore] RTC ", "[KroRyxCore] UserService ",
          "[KroRyxCore] Net ", "[KroRyxCore] JSON ", "[KroRyxCore] DREB ",
          "[KroRyxCore] RyxCoreMonitor ", "[KroRyxCore] DeviceDiscovery ",
          "[KroRyxCore] Completed initialization\n",
          "[KroPowerControl] Periodic Status Report: ", "[KroRyxCore] Start shutdown sequence\n",
          "[ryx shutdown] boot MainSoC. (cause 0x0, data 0x00000000 0 byte)\n"}) {
      position = process.output().find(line, position);
      ASSERT_NE(position, std::string::npos) << "lacks " << line << " in\n" << process.output();
    }
    EXPECT_EQ(process.output().find("CRITICAL ERROR"), std::string::npos);
    EXPECT_EQ(process.Count("[KroRyxCore] AbstractStorage Initialize: 0x0\n"), 1u);
    EXPECT_EQ(process.Count("Undefined Memory Allocator"), 0u);
  }
  EXPECT_EQ(device_.BootRequests(), "0\n0\n0\n0\n");
}

TEST_F(ProcessTest, NamesItsBuildAsOtherToolsDo) {
  const std::string notes = lab::Run("readelf --notes '" RYX_CORE "'");
  const std::string id = notes.substr(notes.find("Build ID: ") + 10);
  ChildProcess process(RYX_CORE);
  EXPECT_TRUE(process.WaitFor("[KroRyxCore] build id " + id.substr(0, id.find('\n') + 1)));
}

TEST_F(ProcessTest, NamesOnlyADiscCopyModeThatExists) {
  for (const int mode : {3, 8}) {
    WriteSettings(device_,
                  "SystemSoftwareVersion = 1\nDiscCopyMode = " + std::to_string(mode) + "\n");
    ChildProcess process(RYX_CORE);
    ASSERT_TRUE(process.WaitFor("[KroRyxCore] DREB "));
    EXPECT_EQ(process.Count("BD Copy : 0x" + std::to_string(mode) + "\n"), mode == 3 ? 1u : 0u);
  }
}

TEST_F(ProcessTest, ReportsTheLocalDate) {
  ChildProcess process(RYX_CORE);
  const std::string head = "Periodic Status Report: ";
  ASSERT_TRUE(process.WaitFor("USB Charging"));
  const std::string date = process.output().substr(process.output().find(head) + head.size(), 31);
  tm fields = {};
  ASSERT_NE(strptime(date.c_str(), "%a, %d %b %Y %H:%M:%S %z", &fields), nullptr) << date;
  const int64_t offset = fields.tm_gmtoff;
  EXPECT_NEAR(timegm(&fields) - offset, time(nullptr) + 100, 30) << date;
  EXPECT_EQ(offset, 3600) << "the sample device lies in central Europe";
}

TEST_F(ProcessTest, StopsByASignalThatComesDuringTheStart) {
  ChildProcess process(RYX_CORE);
  ASSERT_TRUE(process.WaitFor("[KroRyxCore] hul/"));
  process.Signal(SIGTERM);
  EXPECT_EQ(process.Wait(), 0);
  EXPECT_EQ(process.Count("Completed initialization"), 1u) << process.output();
  EXPECT_EQ(process.Count("Start shutdown"), 1u);
  EXPECT_EQ(process.Count("Periodic Status Report"), 0u) << "the main loop has not run";
}

TEST_F(ProcessTest, RestoresStoredTransfersWithoutChangingTheDisk) {
  WriteStoredTask(device_, 1, StoredSystemUpdate(0x01700000));
  WriteStoredTask(device_, 2, StoredDownload(KRO_DREB_TASK_SUB_TYPE_GAME));
  WriteStoredTask(device_, 3, {{oru::key::kType, 9}});
  const auto files = [&] {
    std::map<std::filesystem::path, std::filesystem::file_time_type> times;
    for (const auto& file :
         std::filesystem::recursive_directory_iterator(device_.user_partition())) {
      times[file] = file.last_write_time();
    }
    return times;
  };
  const auto before = files();
  ChildProcess process(RYX_CORE);
  ASSERT_TRUE(process.WaitFor("Completed initialization"));
  EXPECT_EQ(process.Count("CRITICAL ERROR"), 0u);
  EXPECT_EQ(process.Count("[DREB]"), 1u) << process.output();
  EXPECT_EQ(process.Count("[DREB] Task 00000003 : not restored"), 1u);
  EXPECT_TRUE(files() == before);
}

TEST_F(ProcessTest, TakesMonitorCommands) {
  ChildProcess process(RYX_CORE);
  process.Type("update\n");
  EXPECT_TRUE(process.WaitFor("update<0A>\n")) << process.output();
}

// Some systems start their services like this, with all standard streams closed.
TEST_F(ProcessTest, IsIdleWithoutItsStandardStreams) {
  ChildProcess process(RYX_CORE, [] {
    for (int descriptor : {0, 1, 2}) close(descriptor);
  });
  // On a busy machine the process may still be starting, so this repeats until it has been idle for
  // two seconds.
  EXPECT_TRUE(Eventually([&] {
    const auto before = process.ProcessorTime();
    std::this_thread::sleep_for(2s);
    return (process.ProcessorTime() - before).count() <= 100;
  }));

  // None of the files that the process has opened may have the number of a standard stream.
  for (int descriptor : {0, 1, 2}) {
    const std::string link =
        "/proc/" + std::to_string(process.pid()) + "/fd/" + std::to_string(descriptor);
    EXPECT_EQ(std::filesystem::read_symlink(link), "/dev/null");
  }
  process.Signal(SIGTERM);
  EXPECT_EQ(process.Wait(), 0);
}

TEST_F(ProcessTest, SaysWhatItsDeviceLacks) {
  const auto says = [&](const std::string& part, const std::string& line) {
    std::filesystem::remove_all(device_.folder() / part);
    ChildProcess process(RYX_CORE);
    EXPECT_TRUE(process.WaitFor(line));
    process.Signal(SIGTERM);
    process.Wait();
  };
  says("root/dev/da0x13.crypt/settings", "[settings] /user/settings/system.ryx is missing");
  says("device.conf", "/device.conf: No such file or directory.");
  says("root/dev/da0x14.crypt", "/root/dev/da0x14.crypt/: No such file or directory.");
}

TEST(ProcessWithoutDevice, SaysWhatIsMissing) {
  for (const char* folder : {"", "/nowhere"}) {
    setenv("RYX_DEVICE", folder, 1);
    ChildProcess process(RYX_CORE);
    EXPECT_EQ(process.Wait(), 1);
    EXPECT_NE(process.output().find("Set RYX_DEVICE to a device folder"), std::string::npos);
  }
}

}  // namespace
