// The activities that need no network: the copy from a disc, and the emulated one.
#include "dreb/bdcopy/bd_copy_bitmap.h"
#include "dreb_activities/fennox/title_fixture.h"

namespace oru {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class DiscCopyTest : public TitleTest<DeviceTest> {
 protected:
  void SetUp() override {
    stored_[key::kFennoxType] = ORU_FENNOX_TYPE_DISC_COPY;
    stored_[key::kFennoxToDoList] = ToDo({0, 1, 3});
    stored_[key::kItemBitmapPath] = kCopyBitmapPath;
  }

  void Start() {
    TitleTest::Start(0);
    OruFennoxBdCopyBitmap::CreateParam param;
    param.path = kCopyBitmapPath;
    param.package_size = package_.size();
    ASSERT_EQ(OruFennoxBdCopyBitmap::Create(param), 0);
  }
  // Marks blocks as copied, as the disc copy would do.
  void MarkCopied(const std::string& bits) {
    std::fstream(Installed("bdcopy.fbm"), std::ios::in | std::ios::out).seekp(256) << bits;
  }

  static constexpr char kCopyBitmapPath[] = "/user/app/KXTA00001/bdcopy.fbm";
};

TEST_F(DiscCopyTest, ChunksAreReadyWithTheirLastBlock) {
  stored_[key::kFennoxAppStatus] = Bytes({0});
  Start();
  int locus_of_part = -1;
  int64_t seconds[2] = {-1, -1};
  const std::string printed = CapturedOutput([&] {
    MarkCopied("\xff\x80");
    BeginRun();
    PassTimeUntil(1s, [&] { return Locus(0) == 3; });
    RunComesToRest();
    locus_of_part = Locus(1);
    for (uint16_t chunk : {0, 1}) task().getEta({chunk}, seconds[chunk]);
    MarkCopied("\xff\xff");
    EndOfRun();
  });
  EXPECT_EQ(locus_of_part, 0);
  EXPECT_THAT(seconds, testing::ElementsAre(0, 1));
  EXPECT_THAT(printed, HasSubstr("chunk[   0] is ready.\nchunk[   1] is ready.\n"
                                 "chunk[   3] is ready.\nTask 0000002a : BD Copy Sync\n"
                                 "Task 0000002a : BD Copy Sync OK\n"));
  EXPECT_THAT(engine_->StatusOf(kId), StoppedWith(0));
  EXPECT_EQ(InstalledBits(), "\xff\xff");
  EXPECT_EQ(Stored(key::kFennoxEngineStatus), Bytes({3, 3, 0, 3}));
  EXPECT_EQ(Stored(key::kFennoxAppStatus), Bytes({3, 3, 0, 3}));
}

TEST_F(DiscCopyTest, NothingIsCommittedWithoutThePackage) {
  Start();
  BeginRun();
  std::filesystem::remove(Installed("app.pkg"));
  MarkCopied("\xff\xff");
  EXPECT_THAT(CapturedOutput([&] { EndOfRun(); }),
              AllOf(HasSubstr("BD Copy Sync\n"), Not(HasSubstr("Sync OK"))));
  EXPECT_EQ(InstalledBits(), Bytes({0, 0}));
  EXPECT_EQ(Stored(key::kFennoxAppStatus), Bytes({0, 0, 0, 0}));
}

TEST_F(DiscCopyTest, WhateverEndsTheCopyTheRunRestsUntilTheGameStops) {
  const auto image = [&] { return Installed("bdcopy.fbm"); };
  const std::pair<std::function<void()>, int32_t> cases[] = {
      {[&] { manager().GameDiscEjected(kTitle); }, 0},
      {[&] { task().Cancel(); }, 0},
      {[&] { std::filesystem::resize_file(image(), 255); }, kBitmapTooShort},
      {[&] { MarkCopied("\xff\xff"); }, 0}};
  Start();
  MarkCopied("\xf0");
  const std::string begun = ReadFile(image());
  for (const auto& [end_copy, error] : cases) {
    WriteFile(image(), begun);
    manager().GameWillStart(kTitle);
    task().Enqueue();
    BeginRun();
    ASSERT_TRUE(PassTimeUntil(1s, [&] { return Locus(0) == 3; }));
    end_copy();
    for (int second = 0; second < 4; ++second) {
      EXPECT_TRUE(RunComesToRest());
      platform::PassTime(1s);
    }
    EXPECT_TRUE(RunComesToRest());
    manager().GameStopped(kTitle);
    EXPECT_THAT(EndOfRun(), StoppedWith(error));
    EXPECT_EQ(Stored(key::kFennoxAppStatus)[0], 3);
  }
}

TEST_F(DiscCopyTest, AnEmulationNeedsAnEngineFromOutside) {
  stored_[key::kFennoxType] = ORU_FENNOX_TYPE_EMULATION;
  Start();
  EXPECT_THAT(RunToEnd(), HasSubstr("[DREB] ERROR [1006][34]\n"));
  EXPECT_EQ(task().getState(), KRO_DREB_TASK_STATE_WAITING);

  OruFennox engine;
  task().setFennox(&engine);
  BeginRun();
  EXPECT_TRUE(Eventually([&] { return engine.getLanguageMask() == kFirstLanguage; }));
  task().Cancel();
  EXPECT_THAT(EndOfRun(), StoppedWith(0));
  engine.setInstallSpeed(OruFennox::kFull);  // would reach an activity that is still listening
  task().setFennox(nullptr);
}

}  // namespace
}  // namespace oru
