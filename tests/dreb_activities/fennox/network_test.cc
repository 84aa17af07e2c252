#include "common_lib/json/json_manager.h"
#include "dreb/base/ut.h"
#include "dreb_activities/fennox/title_fixture.h"
#include "lab/ca_list.h"
#include "net/netctl/netctl_fixture.h"
#include "support/scripted_server.h"
#include "support/unsafe_file.h"

namespace oru {
namespace {

using namespace std::string_literals;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class NetworkInstallTest : public TitleTest<NetCtlTest> {
 protected:
  void SetUp() override {
    NetCtlTest::SetUp();
    lab::InstallCaList(device_.folder());
    jsonInit();
    Init(StaticEthernet("10.7.0.7"));
    ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
    const std::string url = server_.emplace([this](Peer& peer) { Serve(peer); }).Url("/app.pkg");
    stored_[key::kFennoxType] = ORU_FENNOX_TYPE_NETWORK;
    stored_[key::kFennoxScenario] = "";
    stored_[key::kItemSource] = url;
    stored_[key::kItemManifest] = R"({"numberOfSplitFiles": 1, "pieces": [{"url": ")" + url +
                                  R"(", "fileOffset": 0, "fileSize": 1048576}]})";
  }
  void TearDown() override {
    served_up_to_ = SIZE_MAX;
    TitleTest::TearDown();
    engine_.reset();
  }

  void Start() { TitleTest::Start(0x8000); }
  std::vector<std::string> requests() {
    std::lock_guard hold(mutex_);
    return requests_;
  }
  uint64_t InstalledOf(const OruFennoxIdList& chunks) {
    uint64_t installed = 0, total = 0;
    task().GetTransferStatus(chunks, installed, total);
    return installed;
  }

  std::atomic<int> refusals_ = 0;                    // how many requests still get a 404
  std::atomic<size_t> served_up_to_ = SIZE_MAX;      // the server stalls there
  std::atomic<size_t> blocks_an_answer_ = SIZE_MAX;  // then the connection breaks

 private:
  void Serve(Peer& peer) {
    const std::string request = peer.ReadRequest();
    if (request.empty()) return;
    {
      std::lock_guard hold(mutex_);
      requests_.push_back(request);
    }
    if (refusals_-- > 0) return void(peer.Send(Response(404)));
    const size_t range = request.find("bytes=");
    size_t at = range == std::string::npos ? 0 : std::stoul(request.substr(range + 6));
    const std::string size = std::to_string(package_.size());
    peer.Send("HTTP/1.1 206 X\r\nConnection: close\r\nContent-Length: " +
              std::to_string(package_.size() - at) + "\r\nContent-Range: bytes " +
              std::to_string(at) + "-" + std::to_string(package_.size() - 1) + "/" + size +
              "\r\n\r\n");
    for (size_t sent = 0; at < package_.size() && sent++ < blocks_an_answer_; at += kPackageBlock) {
      Eventually([&] { return at < served_up_to_; });
      if (!peer.Send(std::string_view(package_).substr(at, kPackageBlock))) return;
    }
  }

  std::mutex mutex_;
  std::vector<std::string> requests_;
  std::optional<ScriptedServer> server_;
};

TEST_F(NetworkInstallTest, FetchesTheScenarioInOneRequest) {
  Start();
  EXPECT_THAT(RunToEnd(), HasSubstr("chunk[   0] is ready. (network: 0000002a)\n"
                                    "chunk[   1] is ready. (network: 0000002a)\n"
                                    "chunk[   3] is ready. (network: 0000002a)\n"));
  EXPECT_THAT(engine_->StatusOf(kId), StoppedWith(0));
  EXPECT_EQ(task().getRunStatus(), 2);
  EXPECT_THAT(requests(), ElementsAre(AllOf(HasSubstr("/app.pkg?downloadId=0000002a&"),
                                            HasSubstr("Range: bytes=65536-\r"))));
  EXPECT_TRUE(ReadFile(Installed("app.pkg")) == package_);
  EXPECT_EQ(InstalledBits(), "\xff\xff");
  EXPECT_EQ(Stored(key::kFennoxToDoList), ToDo({0, 1, 3}));
  EXPECT_EQ(Stored(key::kFennoxEngineStatus), Bytes({3, 3, 0, 3}));
  EXPECT_EQ(Stored(key::kFennoxAppStatus), Bytes({3, 3, 0, 3}));
  EXPECT_FALSE(task().hasFennox());
}

TEST_F(NetworkInstallTest, GoesOnFromStoredListsThatAreTooShort) {
  stored_[key::kFennoxToDoList] = ToDo({3, 0});
  stored_[key::kFennoxEngineStatus] = Bytes({0});
  stored_[key::kFennoxAppStatus] = Bytes({3});
  stored_[key::kFennoxLanguageMask] = uint64_t{1};
  Start();
  task().addLanguageMask(kFirstLanguage);
  RunToEnd();
  EXPECT_THAT(requests(), ElementsAre(HasSubstr("Range: bytes=655360-\r")));
  EXPECT_EQ(InstalledBits(), "\x80\x3f");
  EXPECT_EQ(Stored(key::kFennoxEngineStatus), Bytes({3, 0, 0, 3}));
  EXPECT_EQ(Stored(key::kFennoxAppStatus), Bytes({3, 0, 0, 3}));
  EXPECT_EQ(RunningEngine::Stored<uint64_t>(kId, key::kFennoxLanguageMask), kFirstLanguage | 1);
}

TEST_F(NetworkInstallTest, FiveFailuresEndTheRunUnlessTheGameRuns) {
  Start();
  refusals_ = 5 + 8;
  std::string lines;
  for (const char retry : {'0', '1', '2', '3', '4'}) {
    lines += "chunk[   0] failed 0x80990027. (network/a: 0000002a) retry="s + retry + "\n";
  }
  EXPECT_THAT(RunToEnd(), HasSubstr(lines + "Task 0000002a"));
  EXPECT_THAT(engine_->StatusOf(kId), StoppedWith(0x80990027));

  manager().GameWillStart(kTitle);
  task().Enqueue();
  const std::string printed = CapturedOutput([&] {
    BeginRun();
    PassTimeUntil(1s, [&] { return Locus(3) == 3; });
  });
  EXPECT_THAT(printed, AllOf(HasSubstr("chunk[   1] is ready"), Not(HasSubstr("failed"))));
}

TEST_F(NetworkInstallTest, AConnectionThatBreaksBehindEachBlockIsNoFailure) {
  Start();
  blocks_an_answer_ = 1;
  const platform::Deadline begin = platform::Now();
  RunToEnd();
  EXPECT_LE(platform::Now() - begin, 60s) << "only missing blocks cost a pause";
  EXPECT_TRUE(ReadFile(Installed("app.pkg")) == package_);
  EXPECT_EQ(requests().size(), 15u);
}

TEST_F(NetworkInstallTest, NorIsAPause) {
  const auto short_waits = [] {
    return std::ranges::count_if(platform::PendingDeadlines(), [](platform::Deadline deadline) {
      return deadline <= platform::After(1s);
    });
  };
  stored_[key::kFennoxSuspended] = 1;
  Start();
  BeginRun();
  for (int pauses = 0; pauses < 6; ++pauses) {
    ASSERT_TRUE(RunComesToRest());
    const auto before = short_waits();
    task().Resume();
    ASSERT_TRUE(Eventually([&] { return short_waits() > before; })) << "it waits before a block";
    task().Suspend();
    platform::PassTime(1s);
  }
  task().Resume();
  EndOfRun();
  EXPECT_TRUE(ReadFile(Installed("app.pkg")) == package_);
}

TEST_F(NetworkInstallTest, NorIsOneFailedSyncWhichOnlyCostsWhatItHasLost) {
  bool failed = true;
  for (int failing = 0; failed; ++failing) {
    Start();
    UnsafeFile package(Installed("app.pkg"));
    failed = package.Run(failing, [&] { RunToEnd(); });
    EXPECT_EQ(Stored(key::kFennoxEngineStatus), Bytes({3, 3, 0, 3})) << failing;
    EXPECT_TRUE(package.safe() == package_) << failing;
  }
}

TEST_F(NetworkInstallTest, OneFailedReadNeverEndsTheTaskWithoutAnError) {
  bool failed = true;
  for (int failing = 0; failed; ++failing) {
    Start();
    int reads = 0;
    const auto judge = [&](const SystemCall&) { return reads++ == failing ? EIO : 0; };
    InterceptCalls({SYS_pread64}, judge, [&] { RunToEnd(); });
    failed = reads > failing;
    if (ReadFile(Installed("app.pkg")) == package_) continue;
    EXPECT_THAT(engine_->StatusOf(kId), Not(StoppedWith(0))) << failing;
  }
}

TEST_F(NetworkInstallTest, WhatIsMissingDecidesBetweenRequeueAndStop) {
  Start();
  const auto run_without = [&](const char* name) {
    std::filesystem::remove(Installed(name));
    task().Enqueue();
    RunToEnd();
    return engine_->StatusOf(kId);
  };
  ASSERT_EQ(OruParamTransaction::set(kId, key::kItemManifest, orustring("{}")), 0);
  EXPECT_EQ(run_without("nothing").state, KRO_DREB_TASK_STATE_WAITING);
  std::filesystem::remove(Installed("app.fbm.backup"));
  EXPECT_THAT(run_without("app.fbm"), StoppedWith(kBitmapLost));
  EXPECT_FALSE(task().IsAutoDelete());
  EXPECT_THAT(run_without("app.pkg"), StoppedWith(0x80990050));
  EXPECT_TRUE(task().IsAutoDelete());

  WriteFile(Installed("app.pkg"), package_);
  manager().StartExecutors();
  EXPECT_NE(manager().Find(kId), nullptr) << "the game was installed again";
  std::filesystem::remove(Installed("app.pkg"));
  manager().startDownloadTask(kId);
  EXPECT_TRUE(Eventually([&] { return manager().Find(kId) == nullptr; }));
}

TEST_F(NetworkInstallTest, ADeletedGameGetsNoMoreBlocks) {
  Start();
  served_up_to_ = 2 * kPackageBlock;
  BeginRun();
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return InstalledOf({0}) == 2 * kPackageBlock; }));
  std::filesystem::remove(Installed("app.pkg"));
  served_up_to_ = SIZE_MAX;
  EXPECT_THAT(EndOfRun(), StoppedWith(0x80990050));
  EXPECT_TRUE(task().IsAutoDelete());
  EXPECT_FALSE(InstalledBits()[0] & 0x10) << "only the third block can have been under way";
}

TEST_F(NetworkInstallTest, AnswersTheGameAndFollowsItsWishes) {
  Start();
  served_up_to_ = 5 * kPackageBlock;
  manager().GameWillStart(kTitle);
  BeginRun();
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return InstalledOf({0, 1}) == 5 * kPackageBlock; }));
  uint64_t installed = 0, total = 0;
  EXPECT_EQ(task().GetTransferStatus({0, 1}, installed, total), 0);
  EXPECT_EQ(total, 655360u);
  EXPECT_EQ(Code(task().GetTransferStatus({0, 0}, installed, total)), 0x80b2000c);
  EXPECT_EQ(Code(task().GetTransferStatus({9}, installed, total)), 0x80b2000c);
  int64_t seconds = -1;
  EXPECT_EQ(task().getEta({1}, seconds), 0);
  EXPECT_THAT(seconds, AllOf(testing::Gt(5), testing::Lt(INT64_MAX)));

  EXPECT_EQ(task().setTodoList({{3, 3}}), 0);
  EXPECT_EQ(Stored(key::kFennoxToDoList), ToDo({3}));
  served_up_to_ = SIZE_MAX;
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return Locus(3) == 3; }));
  EXPECT_TRUE(RunComesToRest());
  EXPECT_EQ(Locus(1), 0);

  const auto no_sync = [](const SystemCall&) { return EIO; };  // the wish can't be stored
  InterceptCalls({SYS_fsync}, no_sync, [&] { EXPECT_EQ(task().prefetch({1}, 3), 0); });
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return Locus(1) == 3; }));
  EXPECT_TRUE(ReadFile(Installed("app.pkg")) == package_);
  manager().GameStopped(kTitle);
  EXPECT_TRUE(Eventually([&] { return ended_.load(); }));
  EXPECT_THAT(EndOfRun(), StoppedWith(0));

  manager().StartExecutors();
  manager().GameWillStart(kTitle);
  EXPECT_EQ(Locus(3), 3) << "the game's next start may ask for more";
  manager().GameStopped(kTitle);
}

TEST_F(NetworkInstallTest, FetchesWhatTheGameAskedForJustBeforeItsEnd) {
  stored_[key::kFennoxToDoList] = ToDo({0});
  Start();
  served_up_to_ = kPackageBlock;
  manager().GameWillStart(kTitle);
  BeginRun();
  EXPECT_TRUE(RunComesToRest());
  task().setTodoList({{3, 3}});
  manager().GameStopped(kTitle);
  served_up_to_ = SIZE_MAX;
  EXPECT_THAT(EndOfRun(), StoppedWith(0));
  EXPECT_EQ(Stored(key::kFennoxAppStatus), Bytes({0, 0, 0, 3}));
}

TEST_F(NetworkInstallTest, ASilentServerDoesNotHoldUpAStop) {
  Start();
  served_up_to_ = kPackageBlock;
  BeginRun();
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return !requests().empty(); }));
  EXPECT_TRUE(RunComesToRest());
  const std::string printed = CapturedOutput([&] {
    task().Cancel();
    EXPECT_TRUE(Eventually([&] { return ended_.load(); })) << "without any time passing";
  });
  EXPECT_THAT(printed, Not(HasSubstr("failed")));
  EXPECT_THAT(EndOfRun(), StoppedWith(0));
}

TEST_F(NetworkInstallTest, ASuspendedRunFetchesNothingAndHasCommittedWhatItHad) {
  stored_[key::kFennoxSuspended] = 1;
  Start();
  served_up_to_ = 3 * kPackageBlock;
  BeginRun();
  EXPECT_TRUE(RunComesToRest());
  EXPECT_THAT(requests(), ElementsAre());

  task().Resume();
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return InstalledOf({0}) == 3 * kPackageBlock; }));
  task().Suspend();
  served_up_to_ = SIZE_MAX;
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return InstalledBits()[0] & 0x20; }));
  EXPECT_TRUE(RunComesToRest());
  EXPECT_EQ(InstalledOf({1, 3}), 0u);

  task().Resume();
  EXPECT_THAT(EndOfRun(), StoppedWith(0));
  EXPECT_TRUE(ReadFile(Installed("app.pkg")) == package_);
}

TEST_F(NetworkInstallTest, WaitsWithoutSpinningAndLeavesTheGameOnlyForAShutdown) {
  stored_[key::kFennoxType] = ORU_FENNOX_TYPE_LOCAL;
  Start();
  BeginRun();
  EXPECT_TRUE(RunComesToRest());
  manager().GameWillStart(kTitle);
  EXPECT_TRUE(RunComesToRest());
  task().Cancel();
  EXPECT_TRUE(RunComesToRest());
  OruUT::requestShutdown();
  EndOfRun();
  EXPECT_THAT(requests(), ElementsAre());
}

TEST_F(NetworkInstallTest, TheGameMayAskWhileRunsComeAndGo) {
  Start();
  SkippedPauses skipped;
  std::atomic<int> answers = 0;
  const auto play = [&, &task = task()](std::stop_token stop, uint16_t chunk) {
    for (int turn = 0; !stop.stop_requested(); std::this_thread::sleep_for(200us), ++turn) {
      OruFennoxToDoList list;
      uint64_t number, other;
      int64_t seconds;
      int32_t speed;
      uint32_t count;
      answers += Locus(chunk) >= 0;
      task.getTodoList(list, 4);
      task.getEta({chunk}, seconds);
      task.GetTransferStatus({chunk}, number, other);
      task.setInstallSpeed(turn % 3);
      task.getInstallSpeed(speed);
      task.getLanguageMask(number);
      task.RequestNextChunks(1, count);
      task.requestNextChunk();
      task.snapshotByFilename("status.xml");
      if (turn % 16 != chunk) continue;
      task.setTodoList({{chunk, 3}});
      task.prefetch({0, 1, 3}, 3);
      task.setLanguageMask(kFirstLanguage);
      task.addLanguageMask(1 << chunk);
      task.snapshot("/user/data/kro_coredumps/status.xml");
      task.Suspend();
      task.Reset();
      task.Resume();
      manager().GameSuspended(kTitle);
      manager().GameWillResume(kTitle);
    }
  };
  CapturedOutput([&] {
    std::vector<std::jthread> players;
    for (uint16_t chunk = 0; chunk < 4; ++chunk) players.emplace_back(play, chunk);
    for (int round = 0; round < 20; ++round) {
      manager().GameWillStart(kTitle);
      task().Enqueue();
      BeginRun();
      Eventually([&, before = answers.load()] { return answers > before + round; });
      task().Cancel();
      manager().GameStopped(kTitle);
      EndOfRun();
    }
  });
  EXPECT_THAT(engine_->StatusOf(kId), StoppedWith(0));

  OruFennoxToDoList all = {{0, 3}, {1, 3}, {3, 3}};
  ASSERT_EQ(OruParamTransaction::set(kId, key::kFennoxToDoList, all), 0);
  task().Enqueue();
  RunToEnd();
  EXPECT_TRUE(ReadFile(Installed("app.pkg")) == package_);
}

}  // namespace
}  // namespace oru
