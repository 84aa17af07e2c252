// How a task's state changes when it runs, and which task runs next.
#include <random>

#include "dreb/base/base_fixture.h"
#include "dreb/base/ut.h"
#include "dreb/engine/run_fixture.h"
#include "dreb/task_types/progress_updater.h"
#include "support/inbox.h"

namespace oru {
namespace {

using testing::ElementsAre;

using RunTest = RunFixture;

TEST_F(RunTest, TheResultOfTheActivityDecides) {
  const struct {
    int32_t result;
    bool requeue;
    KroDrebTaskState state;
    int attempts;
    int32_t error;
  } cases[] = {{5, true, kFinished, 1, 0},
               {kStopQuietly, true, kStopped, 1, 0},
               {kCanceled, false, kStopped, 1, 0},
               {kBadData, true, kWaiting, 1, 0},
               {kNoMemory, true, kStopped, 3, kNoMemory},
               {kBadData, false, kStopped, 3, kBadData}};
  for (size_t i = 0; i < std::size(cases); ++i) Store(1 + i);
  Start();
  const SkippedPauses no_pauses;
  script_.retries = 2;
  for (int32_t id = 1; const auto& c : cases) {
    SCOPED_TRACE(id);
    script_.attempts = 0;
    script_.work = [&](auto& act) { return c.requeue ? c.result : act.noRequeue(c.result); };
    EXPECT_EQ(engine_->Run(id).state, c.state);
    EXPECT_EQ(script_.attempts, c.attempts);
    engine_->Restart();
    EXPECT_EQ(engine_->StatusOf(id).state, c.state);
    EXPECT_EQ(engine_->StatusOf(id++).error, c.error);
  }
}

TEST_F(RunTest, WithoutMemoryForItsActivityATaskWaits) {
  Store(1);
  Start();
  manager().SetActivityFactory([](OruTask&) -> std::unique_ptr<OruAct> { throw std::bad_alloc(); });
  EXPECT_EQ(engine_->Run(1).state, kWaiting);
  EXPECT_EQ(engine_->StatusOf(1).error, 0);
}

TEST_F(RunTest, AnAttemptThatCameFurtherCostsNoRetry) {
  const struct {
    const char* name;
    uint64_t (*reached)(int attempt);
    int attempts;
  } cases[] = {
      {"until it comes no further", [](int attempt) -> uint64_t { return std::min(attempt, 10); },
       12},
      {"the source is replaced after each ten attempts",
       [](int attempt) -> uint64_t { return (attempt - 1) % 10 + 1; }, 32},
  };
  for (size_t i = 0; i < std::size(cases); ++i) Store(1 + i);
  Start();
  const SkippedPauses no_pauses;
  script_.retries = 2;
  for (int32_t id = 1; const auto& each : cases) {
    SCOPED_TRACE(each.name);
    script_.attempts = 0;
    script_.work = [&](ScriptedActivity& act) {
      const uint64_t reached = each.reached(script_.attempts);
      act.transferProgressed({1000, reached, 1000, reached, 0, 1});
      return act.noRequeue(kBadData);
    };
    EXPECT_EQ(engine_->Run(id++).error, kBadData);
    EXPECT_EQ(script_.attempts, each.attempts);
  }
}

TEST_F(RunTest, ATaskRestsLongerAfterEachFailureUntilItIsStarted) {
  using std::chrono::milliseconds;
  Store(1);
  Start();
  script_.work = [](auto&) { return kBadData; };
  manager().StartExecutors();
  for (int attempts = 1; attempts <= 5; ++attempts) {
    const milliseconds rest(100 << (attempts - 1));
    ASSERT_TRUE(AwaitTimedWait(rest / 2, rest));
    EXPECT_EQ(script_.attempts, attempts);
    platform::PassTime(rest);
  }
  ASSERT_TRUE(Eventually([&] { return script_.attempts == 6; }));
  ASSERT_TRUE(AwaitTimedWait(milliseconds(1600)));
  manager().startDownloadTask(1);
  EXPECT_TRUE(AwaitTimedWait(milliseconds(1), milliseconds(100)));
  EXPECT_EQ(script_.attempts, 7);
}

TEST_F(RunTest, AFreshActivityCostsNoRetryAndTheFirstSetsTheirNumber) {
  Store(0x2a);
  Start();
  const SkippedPauses no_pauses;
  script_.retries = 1;
  script_.work = [&](ScriptedActivity& act) {
    script_.retries = 9;
    if (script_.attempts > 1) return act.noRequeue(kNotSupported);
    act.task().setSubType(KRO_DREB_TASK_SUB_TYPE_GAME);
    return kRunAnew;
  };
  const std::string log = CapturedOutput([&] { engine_->Run(0x2a); });
  const std::string head = "Task 0000002a : 0000000000000000";
  const std::string game = " [type=1,subtype=6] : ";
  EXPECT_EQ(log, head + " [type=1,subtype=5] : started (retry=0)\n" +          //
                     head + game + "rebooted (retry=0)\n" +                    //
                     head + game + "started (retry=0)\n" +                     //
                     head + game + "try again (error=0x80990006,retry=1)\n" +  //
                     head + game + "started (retry=1)\n" +                     //
                     head + "(0 msec)" + game + "ended (state=0,runstate=0,error=0x80990006)\n");
  EXPECT_EQ(RunningEngine::Stored<int32_t>(0x2a, key::kSubType), 6);
}

TEST_F(RunTest, FailuresAroundTheWorkStopTheTask) {
  StoredTask without_run_state = StoredSystemUpdate(1);
  without_run_state.erase(key::kRunState);
  WriteStoredTask(device_, 1, without_run_state);
  for (const int32_t id : {2, 3, 4}) Store(id);
  Start();
  script_.work = [](ScriptedActivity& act) { return act.setRunState(2); };
  EXPECT_EQ(engine_->Run(1).error, kParamNotFound);

  script_.work = [](ScriptedActivity& act) {
    act.noRequeue(-1);
    return static_cast<int32_t>(orustring(5 << 20, 'x').size());
  };
  EXPECT_EQ(engine_->Run(2).error, kNoMemory);

  script_.prepare = [](ScriptedActivity& act) {
    act.task().Cancel();
    act.task().Cancel();
    return act.noRequeue(kBadArgument);
  };
  EXPECT_EQ(engine_->Run(3).error, kBadArgument) << "a cancel hides only the work's failure";
  EXPECT_EQ(script_.cancels, 1);
  EXPECT_EQ(script_.ends, 3);

  manager().SetActivityFactory([](OruTask&) { return nullptr; });
  EXPECT_EQ(engine_->Run(4).error, kBadData);
}

TEST_F(RunTest, ACancelIsNotLostBeforeTheActivityListensNorInAPause) {
  Store(1);
  Store(2);
  Start();
  script_.retries = 2;
  script_.work = [](ScriptedActivity& act) { return act.noRequeue(kBadData); };
  std::jthread run([&] { engine_->Run(1); });
  ASSERT_TRUE(Eventually([&] { return script_.ends > 0; }));
  // The cancel ends the next pause. If this thread was too slow for both pauses, all three attempts
  // were made.
  const int attempts = (engine_->task(1).Cancel(), script_.attempts.load());
  run.join();
  EXPECT_LE(script_.attempts, attempts + 1);
  if (script_.attempts < 3) {
    EXPECT_EQ(engine_->StatusOf(1).error, 0);
  }

  script_.work = &ScriptedActivity::WorkUntilCanceled;
  manager().SetActivityFactory([&](OruTask& task) {
    task.Cancel();
    return std::make_unique<ScriptedActivity>(task, script_);
  });
  const auto status = engine_->Run(2);
  EXPECT_EQ(status.state, kStopped);
  EXPECT_EQ(status.error, 0);
}

TEST_F(RunTest, StopsWithoutAnErrorWheneverItIsCancelled) {
  Store(1, {{key::kState, kStopped}});
  Start();
  script_.work = &ScriptedActivity::WorkUntilCanceled;
  ASSERT_EQ(manager().StartExecutors(), 0);
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    ASSERT_EQ(manager().startDownloadTask(1), 0);
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 3 * (random() % 150)));
    ASSERT_EQ(round % 2 ? engine_->task(1).Cancel() : manager().stopDownloadTask(1), 0);
    ASSERT_TRUE(Reaches(1, kStopped)) << round;
    ASSERT_EQ(engine_->StatusOf(1).error, 0);
  }
}

TEST_F(RunTest, AStartDuringAStopRunsItAgainAndTheEnginesEndLeavesItWaiting) {
  Store(1);
  Start();
  Inbox<int> at_work, may_end;
  script_.work = [&](ScriptedActivity& act) {
    if (script_.attempts > 1) act.task().ProhibitCancel();
    at_work.Put(script_.attempts);
    const int32_t result = act.WorkUntilCanceled();
    if (script_.attempts == 1) may_end.Next(1);
    return result;
  };
  manager().StartExecutors();
  ASSERT_THAT(at_work.Next(1), ElementsAre(1));
  EXPECT_EQ(engine_->task(1).execute(), kRefused);
  EXPECT_EQ(manager().stopDownloadTask(1), 0);
  EXPECT_EQ(manager().startDownloadTask(1), 0);
  may_end.Put(0);
  EXPECT_THAT(at_work.Next(1), ElementsAre(2));
  EXPECT_EQ(manager().stopDownloadTask(1), kRefused);
  engine_->Restart();
  EXPECT_EQ(engine_->StatusOf(1).state, kWaiting);

  script_.work = [](auto&) {
    OruUT::requestShutdown();
    return kStopQuietly;
  };
  EXPECT_EQ(engine_->Run(1).state, kWaiting) << "the run has noticed the end by itself";
}

TEST_F(RunTest, FiveDownloadsAndOneUploadRunAtOnce) {
  for (int32_t id = 1; id <= 7; ++id) Store(id);
  for (const int32_t id : {8, 9}) Store(id, {{key::kType, KRO_DREB_TASK_TYPE_UPLOAD}});
  Start();
  Inbox<int32_t> running;
  script_.work = [&](ScriptedActivity& act) {
    running.Put(act.task().id());
    return act.WorkUntilCanceled();
  };
  EXPECT_EQ(manager().taskFetchLock(1), 0);
  EXPECT_EQ(manager().StartExecutors(), 0);
  EXPECT_EQ(manager().StartExecutors(), kAlreadyInitialized);
  EXPECT_THAT(running.Next(6), testing::UnorderedElementsAre(2, 3, 4, 5, 6, 8));
  manager().stopDownloadTask(2);
  EXPECT_THAT(running.Next(1), ElementsAre(7));
  manager().stopDownloadTask(3);
  ASSERT_TRUE(Reaches(3, kStopped));
  EXPECT_EQ(manager().taskFetchUnlock(1), 0);
  EXPECT_EQ(manager().taskFetchUnlock(1), kRefused);
  EXPECT_THAT(running.Next(1), ElementsAre(1));
  EXPECT_EQ(engine_->StatusOf(9).state, kWaiting);
  manager().AbortAllTasks();
  for (int32_t id = 1; id <= 9; ++id) EXPECT_TRUE(Reaches(id, kStopped));
  engine_.reset();
}

// Play-while-installing tasks last as long as their games and mostly wait. They must therefore not
// use the executors of the downloads.
TEST_F(RunTest, PlayWhileInstallingTakesNoTurnOfADownloadNorWaitsForOne) {
  for (int32_t id = 1; id <= 25; ++id) {
    Store(id, {{key::kType, id <= 20 ? KRO_DREB_TASK_TYPE_FENNOX : KRO_DREB_TASK_TYPE_DOWNLOAD}});
  }
  Start();
  Inbox<int32_t> running;
  script_.work = [&](ScriptedActivity& act) {
    running.Put(act.task().id());
    return act.WorkUntilCanceled();
  };
  EXPECT_EQ(manager().StartExecutors(), 0);
  EXPECT_THAT(running.Next(25), testing::SizeIs(25));
  manager().stopDownloadTask(7);
  ASSERT_TRUE(Reaches(7, kStopped));
  manager().startDownloadTask(7);
  EXPECT_THAT(running.Next(1), ElementsAre(7));
  engine_.reset();
}

TEST_F(RunTest, ATaskThatKeepsComingBackStarvesNoOther) {
  for (const int32_t id : {1, 2}) Store(id, {{key::kType, KRO_DREB_TASK_TYPE_UPLOAD}});
  Start();
  script_.work = [](ScriptedActivity& act) { return act.task().id() == 1 ? kFailed : 0; };
  manager().StartExecutors();
  EXPECT_TRUE(Reaches(2, kFinished));
  EXPECT_EQ(manager().startDownloadTask(2), kRefused);
}

TEST_F(RunTest, DeletesWhatIsFinishedAndMarkedSo) {
  Store(1);
  Store(2);
  Store(3, {{key::kState, kFinished}, {key::kAutoDelete, 1}});
  WriteFile(Host("dreb/trash/00000009/app.pkg"), "left by a power cut");
  Start();
  script_.work = [](ScriptedActivity& act) {
    return act.task().SetAutoDelete(act.task().id() == 1);
  };
  manager().StartExecutors();
  EXPECT_TRUE(Reaches(2, kFinished));
  EXPECT_TRUE(Eventually([&] { return manager().Queue(KRO_DREB_TASK_TYPE_DOWNLOAD).size() == 1; }));
  for (const int32_t id : {1, 2, 3}) EXPECT_EQ(exists(StoredTaskFolder(device_, id)), id == 2);
  EXPECT_TRUE(is_empty(Host("dreb/trash")));
}

TEST_F(RunTest, EndsWhileItsHeapIsFull) {
  Store(1);
  Start();
  script_.work = &ScriptedActivity::WorkUntilCanceled;
  manager().StartExecutors();
  ASSERT_TRUE(Eventually([&] { return script_.attempts == 1; }));
  const auto keeps_the_heap = OruTaskManager::GetInstance();
  const FullHeap full;
  EXPECT_EQ(kroDrebTerm(), 0);
  EXPECT_EQ(script_.ends, 1);
}

TEST_F(RunTest, ShowsEverySampleAndStoresEvery32MiB) {
  struct ToTask : IOruTaskProgressListener {
    explicit ToTask(OruTask& task) : task(task) {}
    void TransferStarted(const OruTaskProgressEx& sample) override { task.transferStarted(sample); }
    void TransferProgressed(const OruTaskProgressEx& sample) override {
      task.transferProgressed(sample);
    }
    void TransferEnded(const OruTaskProgressEx&) override {}
    OruTask& task;
  };
  constexpr uint64_t kMiB = 1 << 20;
  Store(1);
  Start();
  ToTask listener(engine_->task(1));
  OruTaskProgressUpdater updater(listener, 1);
  updater.TransferStarted({90 * kMiB, 0, 100 * kMiB, 10 * kMiB, 1, 2});
  for (const auto& [done, stored] : {std::pair{1, 0}, {31, 0}, {32, 32}, {63, 32}, {90, 90}}) {
    updater.TransferProgressed({90 * kMiB, done * kMiB, 100 * kMiB, (done + 10) * kMiB, 1, 2});
    KroDrebTaskProgress shown;
    kroDrebGetTaskProgress(1, &shown);
    EXPECT_EQ(shown.item_transferred, done * kMiB);
    EXPECT_EQ(shown.total_transferred, (done + 10) * kMiB);
    EXPECT_EQ(shown.total_rest_seconds, done == 90 ? 0 : KRO_DREB_REST_SECONDS_UNKNOWN);
    EXPECT_EQ(RunningEngine::Stored<uint64_t>(1, key::OfItem(key::kItemTransferred, 1)),
              stored * kMiB);
  }
  EXPECT_EQ(engine_->task(1).setRunStatus(7), 0);
  EXPECT_GT(RunningEngine::Stored<uint64_t>(1, key::kLastRunStateTick), 0u);
}

}  // namespace
}  // namespace oru
