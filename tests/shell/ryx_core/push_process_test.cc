// The whole process with the lab's online service: from a notification to the boot request.
#include <gmock/gmock.h>

#include <optional>

#include "lab/network_lab.h"
#include "support/child_process.h"
#include "support/eventually.h"
#include "support/online_device.h"

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

constexpr char kPlay[] = "yn:service:wakeup:velmo";
const std::string kDownload = "yn:service:remoteDownload:";
const std::string kAdded = "16 01000010616464" + std::string(58, '0') + "\n";
const std::string kCanceled = "16 0100001063616e63656c" + std::string(52, '0') + "\n";

class PushProcessTest : public testing::Test {
 protected:
  void Start(const SettingChanges& changes = {}) {
    device_.emplace(changes);
    process_.emplace(RYX_CORE);
    ASSERT_TRUE(Prints("Completed initialization"));
  }
  void Connect() {
    Start();
    ASSERT_EQ(service_.Await("bind").size(), 1u) << process_->output();
  }

  // If a sanitizer has found something, the exit status is not 0.
  void TearDown() override {
    process_->Signal(SIGTERM);
    EXPECT_EQ(process_->Wait(), 0) << process_->output();
    EXPECT_THAT(process_->output(), Not(HasSubstr("-token-of-")));
    EXPECT_THAT(process_->output(), Not(HasSubstr("Sanitizer")));
  }

  testing::AssertionResult Prints(const std::string& text) {
    if (process_->WaitFor(text)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "not in\n" << process_->output();
  }
  testing::AssertionResult BootsAre(const std::string& expected) {
    Eventually([&] { return device_->BootRequests().size() >= expected.size(); });
    if (device_->BootRequests() == expected) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "they are\n" << device_->BootRequests();
  }

  lab::OnlineService service_;
  std::optional<OnlineDevice> device_;
  std::optional<ChildProcess> process_;
};

TEST_F(PushProcessTest, TheUserSignsInByHerFilesAndOneTokenServesTheWholeWayToTheChannel) {
  Connect();
  EXPECT_TRUE(Prints("[YnMgrUser\tT]SIGNED_IN user 0x10000001(Anna)\n"));
  EXPECT_EQ(service_.Requests("token").size(), 1u);
  EXPECT_EQ(service_.Requests("info").size(), 1u);
}

TEST_F(PushProcessTest, RemotePlayBootsOnce) {
  Connect();
  service_.Push(kPlay + std::string("x"));
  for (const char* to : {R"({"onlineId":"Anna"})",
                         R"({"accountId":1,"onlineId":"Anna","ynComId":"ABCD12345_00"})"}) {
    service_.Send(R"({"method":3001,"dataType":"yn:service:wakeup:velmo","to":)" + std::string(to) +
                  "}");
  }
  service_.Push(kPlay, "nobody");
  ASSERT_TRUE(Prints("]: kroYnManagerHulOnlineId2UserId() failed. ret = 0x80550007\n\n"));
  EXPECT_EQ(device_->BootRequests(), "");

  service_.Push(kPlay);
  ASSERT_TRUE(BootsAre("4 01000010\n"));
  service_.Push(kPlay);
  service_.Push(kDownload + "new");
  EXPECT_TRUE(BootsAre("4 01000010\n" + kAdded));
}

TEST_F(PushProcessTest, RemotePlayOutlivesARefusedBoot) {
  Connect();
  std::filesystem::create_directory(device_->folder() / "boot_requests");
  service_.Push(kPlay);
  ASSERT_TRUE(Prints("[KroRyxCore] kroKernelShutdownEx failed (0x8002"));
  std::filesystem::remove(device_->folder() / "boot_requests");
  service_.Push(kPlay);
  EXPECT_TRUE(BootsAre("4 01000010\n"));
}

TEST_F(PushProcessTest, EveryRemoteDownloadBoots) {
  Connect();
  service_.Push(kDownload + "new", "nobody");
  for (const char* order : {"", "new", "other", "cancel", "newest"})
    service_.Push(kDownload + order);
  EXPECT_TRUE(BootsAre(kAdded + kCanceled + kAdded));
  EXPECT_TRUE(Prints("[KroRyxCore] kroYnManagerHulOnlineId2UserId: 0x80550007\n"));
}

// This starts the process as ./run does, and checks what a user sees in the second terminal.
TEST_F(PushProcessTest, StartsAnewAfterEachBootOfTheMainProcessor) {
  device_.emplace(SettingChanges{{"StandbyTestPattern", "4"}, {"StandbyTestDelay", "3600"}});
  process_.emplace("flock", [console = device_->folder() / "console"] {
    execlp("flock", "flock", "--no-fork", console.c_str(), LabFile("main_processor.py").c_str(),
           RYX_CORE, nullptr);
  });
  const std::string world = "'" + LabFile("world") + "' ";
  EXPECT_THAT(lab::Run(world + "cut"), HasSubstr("open again after"));
  std::filesystem::remove(device_->folder() / "boot_requests");
  EXPECT_EQ(lab::Run(world + "cancel"),
            "Boot request, cause 16: remote download, user 0x10000001, cancel\n");
  EXPECT_THAT(lab::Run(world + "wake"),
              HasSubstr("Boot request, cause 2: companion device, user 0x10000001\n"));
  EXPECT_EQ(device_->BootRequests(), kCanceled + "0\n2 01000010\n0\n");
  device_->PassTime(2h);  // until the standby test boots the main processor, without a cause
  EXPECT_TRUE(Prints("Boot request, cause 0: none. The main processor boots."));
}

TEST_F(PushProcessTest, AFailedStartIsUndoneAndTheRestRuns) {
  Start({{"OnlineEnvironment", std::nullopt}});
  size_t at = 0;
  for (const char* line : {
           "[KroWekCore] _kroWekCoreInit() kroYnManagerHulInit() finished\n",
           "[KroWekCore] _kroWekCoreInit() kroYnPushCoreInit() failed. ret = 0x800d0105 \n",
           "[KroWekCore] kroWekCoreInit() Failed to init WekCore\n",
           "[KroRyxCore] *CRITICAL ERROR* Failed to initialize WekCore (0x800d0105)\n",
           "[KroRyxCore] kroYnPushHulRegisterNotificationPacketCallback: 0x8055a002\n",
           "\n[ERROR][remote_play.cc L.",
           "failed (0x8055a002)\n",
       }) {
    at = process_->output().find(line, at);
    ASSERT_NE(at, std::string::npos) << line << "is not in its place in\n" << process_->output();
  }
  EXPECT_TRUE(Prints("network ready"));
  for (const auto& thread :
       std::filesystem::directory_iterator("/proc/" + std::to_string(process_->pid()) + "/task")) {
    EXPECT_THAT(ReadFile(thread.path() / "comm"), Not(HasSubstr("KroYn")));
  }
}

}  // namespace
