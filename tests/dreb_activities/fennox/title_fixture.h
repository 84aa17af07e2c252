// The sample package as a title that is being installed, with its task.
#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <optional>

#include "dreb/fennox/bitmap.h"
#include "dreb_activities/activities.h"
#include "lab/sample_package.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/resting_thread.h"
#include "support/running_engine.h"
#include "support/stored_task.h"

namespace oru {

using namespace std::chrono_literals;

constexpr KroDrebTaskId kId = 0x2a;
constexpr char kTitle[] = "KXTA00001";
constexpr char kBitmapPath[] = "/user/app/KXTA00001/app.fbm";
constexpr uint64_t kFirstLanguage = uint64_t{1} << 63;

MATCHER_P(StoppedWith, error, "") {
  *result_listener << "state " << arg.state << ", error " << std::hex << arg.error;
  return arg.state == KRO_DREB_TASK_STATE_STOPPED && Code(arg.error) == Code(error);
}

// Loci and to-do lists in the form in which they are stored.
inline std::string Bytes(std::initializer_list<uint8_t> bytes) {
  return {bytes.begin(), bytes.end()};
}
inline std::string ToDo(std::initializer_list<uint8_t> chunks) {
  std::string list;
  for (const uint8_t chunk : chunks) list += Bytes({chunk, 0, 3, 0});
  return list;
}

// `Base` is a fixture that has a device.
template <typename Base>
class TitleTest : public Base {
 protected:
  // Ends the run if a failed test hasn't.
  void TearDown() override {
    if (run_.joinable()) {
      task().Cancel();
      manager().GameStopped(kTitle);
      EndOfRun();
    }
  }

  // Installs a package that has only its first block, and a bitmap with these bits. Then starts the
  // engine.
  void Start(uint16_t bits) {
    std::string installed = package_.substr(0, kPackageBlock);
    installed.resize(package_.size());
    WriteFile(Installed("app.pkg"), installed);
    WriteStoredTask(this->device_, kId, stored_);
    engine_.emplace(CreateActivity);
    ASSERT_EQ(OruFennoxBitmap::Create({.path = kBitmapPath, .package_size = package_.size()}), 0);
    OruFennoxBitmap bitmap;
    ASSERT_EQ(bitmap.open(kBitmapPath), 0);
    for (int block = 0; block < 16; ++block) {
      if (bits & 0x8000 >> block) bitmap.enableBlock(block * kPackageBlock, kPackageBlock);
    }
    OruOutputStream package;
    ASSERT_EQ(package.OpenLocalFile("/user/app/KXTA00001/app.pkg"), 0);
    ASSERT_EQ(bitmap.commit(package), 0);
  }

  OruTaskManager& manager() const { return engine_->manager(); }
  OruTaskFennox& task() const { return engine_->task<OruTaskFennox>(kId); }
  std::filesystem::path Installed(const char* name) const {
    return this->device_.user_partition() / "app" / kTitle / name;
  }
  std::string InstalledBits() const { return ReadFile(Installed("app.fbm")).substr(256, 2); }
  static std::string Stored(OruParamKey key) {
    return std::string(RunningEngine::Stored<orustring>(kId, key));
  }
  // Returns a chunk's locus as the game sees it, or -1 if the task has no fennox engine.
  int Locus(uint16_t chunk) const {
    OruFennoxLocusList loci;
    return task().getLocus({chunk}, loci) == 0 ? loci[0] : -1;
  }

  // Begins a run on a thread of its own. Returns when the game can call the fennox engine.
  void BeginRun() {
    ended_ = false;
    run_ = std::thread([this] {
      run_id_ = gettid();
      task().execute();
      ended_ = true;
    });
    EXPECT_TRUE(Eventually([&] { return task().hasFennox() || ended_; }));
  }
  // Passes time until the run has ended.
  RunningEngine::Status EndOfRun() {
    EXPECT_TRUE(PassTimeUntil(1s, [&] { return ended_.load(); }));
    run_.join();
    return engine_->StatusOf(kId);
  }
  // Makes a whole run on this thread, and returns what it prints.
  std::string RunToEnd() {
    return CapturedOutput([&] {
      SkippedPauses skipped;
      task().execute();
    });
  }

  // Returns whether the run comes to rest while the game can still call its fennox engine.
  bool RunComesToRest() { return ComesToRest(run_id_) && !ended_ && task().hasFennox(); }

  const std::string package_ = SamplePackage();
  StoredTask stored_ = {{key::kType, KRO_DREB_TASK_TYPE_FENNOX},
                        {key::kRunState, 0},
                        {key::kTitleId, kTitle},
                        {key::kFennoxLanguageMask, kFirstLanguage},
                        {key::kFennoxAppStatus, Bytes({0, 0, 0, 0})},
                        {key::kItemCount, 1},
                        {key::kItemDestination, "/user/app/KXTA00001/app.pkg"}};
  std::optional<RunningEngine> engine_;
  std::atomic<bool> ended_ = false;

 private:
  std::atomic<pid_t> run_id_ = 0;
  std::thread run_;
};

}  // namespace oru
