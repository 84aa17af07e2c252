// The updater in the whole process.
#include <time.h>

#include <optional>

#include "support/child_process.h"
#include "support/sample_settings.h"
#include "updater/update_servers.h"

namespace {

using namespace std::chrono_literals;

class UpdaterProcessTest : public testing::Test, public UpdateServers {
 protected:
  void Start(SettingChanges changes) {
    changes.insert({"ProductCode", "0x184"});
    MakeSampleDevice(device, changes);
    process_.emplace(RYX_CORE);
    ASSERT_TRUE(Prints("Completed initialization"));
  }

  // Stops the process. If a sanitizer has found something, the exit status is not 0.
  void Stop() {
    process_->Signal(SIGTERM);
    EXPECT_EQ(process_->Wait(), 0) << process_->output();
  }

  testing::AssertionResult Prints(const std::string& text, size_t times = 1) {
    if (process_->WaitFor(text, times)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "not in\n" << process_->output();
  }

  std::optional<ChildProcess> process_;
};

TEST_F(UpdaterProcessTest, ReportsItsChecksAndBootsTheMainProcessor) {
  WritePlayedTitles(device, Played("KXTA00001"));
  Start({{"UpdateTimer", "1"}});
  const std::string boot = "[ryx shutdown] boot MainSoC. (cause 0x8, data 0x00000000 0 byte)\n";
  ASSERT_TRUE(Prints(boot, 2));
  EXPECT_TRUE(Prints("] 7,AgAAAIAAAAAAAAAAAQ" + std::string(153, 'A') + "=\n"));
  size_t position = 0;
  for (const std::string& line :
       {std::string("[UpdaterCallback] ryx callback Type=2, size=128, error_code=0, result=1, "
                    "datetime='', title_id='', app_ver=''\n"),
        boot,
        std::string("[UpdaterCallback] ryx callback Type=3, size=128, error_code=0, result=1, "
                    "datetime='', title_id='KXTA00001', app_ver='01.01'\n"),
        boot}) {
    position = process_->output().find(line, position);
    ASSERT_NE(position, std::string::npos) << "lacks " << line << " in\n" << process_->output();
  }
  Stop();
}

TEST_F(UpdaterProcessTest, AnnouncesItsFirstCheckInTheLocalMorning) {
  constexpr time_t kMidnight = 1894662000;  // 2030-01-15 00:00 in the sample device's time zone
  const std::string conf = ReadFile(device.folder() / "device.conf");
  const struct {
    int start, earliest, latest;  // hours after midnight
  } kCases[] = {{3, 4, 6}, {5, 5, 6}, {6, 28, 30}};
  for (const auto& [start, earliest, latest] : kCases) {
    const time_t shift = kMidnight + start * 3600 - time(nullptr);
    WriteFile(device.folder() / "device.conf", conf + "clock_shift = " + std::to_string(shift));
    Start({{"UpdateTimer", std::nullopt}});
    const std::string head = "Type=1, size=128, error_code=0, result=0, datetime='";
    ASSERT_TRUE(Prints("] 7,AQAAAIAAAAAAAAAAAAAAA"));
    ASSERT_TRUE(Prints(head));
    Stop();
    const char* text = process_->output().c_str() + process_->output().find(head) + head.size();
    tm date = {};
    ASSERT_NE(strptime(text, "%a, %d %b %Y %H:%M:%S +0100'", &date), nullptr) << text;
    const time_t seconds = timegm(&date) - 3600 - kMidnight;
    EXPECT_GE(seconds, earliest * 3600);
    EXPECT_LT(seconds, latest * 3600);
  }
}

}  // namespace
