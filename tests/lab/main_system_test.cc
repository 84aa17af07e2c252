// Whole transfers, in a process of their own, against the online service.
#include <gmock/gmock.h>

#include <thread>

#include "support/child_process.h"
#include "support/online_device.h"

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

class MainSystemTest : public testing::Test {
 protected:
  static ChildProcess Start(const char* transfer) {
    return ChildProcess(MAIN_SYSTEM, [&] { execl(MAIN_SYSTEM, MAIN_SYSTEM, transfer, nullptr); });
  }

  void StopHalfWay(const char* transfer, const std::string& progress, int signal, int status) {
    service_.Misbehave("file", "half");
    ChildProcess first = Start(transfer);
    ASSERT_TRUE(first.WaitFor(progress)) << first.output() << Log();
    first.Signal(signal);
    EXPECT_EQ(first.Wait(), status);
    service_.Behave();
  }
  void Complete(const char* transfer) {
    ChildProcess process = Start(transfer);
    EXPECT_EQ(process.Wait(), 0) << process.output() << Log();
    EXPECT_THAT(process.output(), HasSubstr("100 %"));
  }

  bool IsServicesFile(const std::filesystem::path& file) const {
    const std::string command = "cmp " + (device_.user_partition() / file).string() +
                                " /run/online_files/" + file.filename().string();
    return system(command.c_str()) == 0;
  }
  std::string Log() const { return ReadFile(device_.folder() / "log"); }

  OnlineDevice device_;
  lab::OnlineService service_;
};

TEST_F(MainSystemTest, ASystemUpdateThatIsKilledGoesOnFromItsSavedCount) {
  StopHalfWay("update", " 9216 of ", SIGKILL, -SIGKILL);
  Complete("update");
  const auto requests = service_.Requests("file");
  ASSERT_EQ(requests.size(), 7u) << "the first two and the last two only ask for the versions";
  EXPECT_THAT(requests[4].headers, HasSubstr("Range: bytes=" + std::to_string(7 * 17 << 16) + "-"));
  EXPECT_TRUE(IsServicesFile("update/system.vog"));
  EXPECT_TRUE(IsServicesFile("update/recovery.vog"));
  EXPECT_FALSE(exists(device_.user_partition() / "update/recovery.vog.net.temp"));
}

TEST_F(MainSystemTest, APackageThatIsKilledGoesOnFromItsBitmap) {
  StopHalfWay("package", " 33792 of ", SIGKILL, -SIGKILL);
  Complete("package");
  EXPECT_THAT(service_.Requests("file").back().headers, HasSubstr("Range: bytes=33554432-"));
  EXPECT_TRUE(IsServicesFile("download/app.pkg"));
}

TEST_F(MainSystemTest, AGameThatIsPlayedGetsAllItsChunksAlsoAfterAStop) {
  StopHalfWay("play", " of 1024 ", SIGINT, 130);
  const std::jthread clock([&](std::stop_token stop) {
    for (; !stop.stop_requested(); std::this_thread::sleep_for(30ms)) device_.PassTime(1s);
  });
  Complete("play");
  EXPECT_THAT(Log(), HasSubstr("chunk[   3] is ready."));
  EXPECT_TRUE(IsServicesFile("app/KXTA00001/app.pkg"));
}

TEST_F(MainSystemTest, APhotoArrivesOnce) {
  Complete("photo");
  Complete("photo");
  EXPECT_EQ(service_.Requests("photo").size(), 1u);
  EXPECT_TRUE(IsServicesFile("av_contents/photo/photo.jpg"));
}

}  // namespace
