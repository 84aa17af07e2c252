// How a title's task connects the game with the activity.
#include "dreb/engine/run_fixture.h"
#include "lab/sample_package.h"
#include "support/inbox.h"
#include "support/system_calls.h"

namespace oru {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kTitle[] = "KXTA00001";

class FennoxTaskTest : public RunFixture {
 protected:
  FennoxTaskTest() {
    Store(1, {{key::kType, KRO_DREB_TASK_TYPE_FENNOX},
              {key::kFennoxType, ORU_FENNOX_TYPE_NETWORK},
              {key::kTitleId, kTitle},
              {key::kFennoxScenario, ""},
              {key::kFennoxLanguageMask, uint64_t{1} << 63},
              {key::kItemDestination, "/user/app/KXTA00001/app.pkg"}});
    Start();
  }

  OruTaskFennox& task() { return engine_->task<OruTaskFennox>(1); }
};

TEST_F(FennoxTaskTest, NoCallOutlastsTheEngineThatItWasGiven) {
  EXPECT_EQ(task().addLanguageMask(4), kFennoxNotRunning);
  EXPECT_EQ(task().addLanguageMask(8), kFennoxNotRunning);
  EXPECT_EQ(task().getAppendedLanguageMask(), 12u);
  std::atomic<int> answered = 0;
  const auto ask = [&, &task = task()](std::stop_token stop) {
    while (!stop.stop_requested()) {
      const int32_t result = task.addLanguageMask(2);
      uint64_t mask = 0;
      EXPECT_THAT(result, testing::AnyOf(0, kFennoxNotRunning));
      if (task.getLanguageMask(mask) == 0 && mask == 3) ++answered;
      std::this_thread::yield();
    }
  };
  const std::jthread games[] = {std::jthread(ask), std::jthread(ask)};
  while (answered < 300) {
    // make_shared takes memory from the process. The sanitizer couldn't check memory on the
    // transfer engine's heap.
    const auto engine = std::make_shared<OruFennox>();
    engine->setLanguageMask(1);
    task().setFennox(engine.get());
    std::this_thread::yield();
    task().setFennox(nullptr);
  }
}

TEST_F(FennoxTaskTest, AGameStartsWhenItsEngineIsPublished) {
  struct Listener : IOruGameListener {
    void GameWillStart(std::string_view title) override { heard.Put(std::string(title)); }
    Inbox<std::string> heard;
  } listener;
  task().SetGameListener(&listener);
  // `engine_`, from which task() comes, is being destroyed when this work ends.
  script_.work = [&, &task = task()](ScriptedActivity& act) {
    if (script_.attempts == 1) {
      EXPECT_THAT(listener.heard.Next(1), ElementsAre(kTitle));
      EXPECT_TRUE(AwaitTimedWait({}, std::chrono::milliseconds(10))) << "the game waits";
      return act.noRequeue(kFailed);
    }
    task.ResetGameListener();  // takes the lock that is held during the notice
    OruFennox engine;
    task.setFennox(&engine);
    const int32_t result = act.WorkUntilCanceled();
    task.setFennox(nullptr);
    return result;
  };
  manager().StartExecutors();
  manager().GameWillStart("KXTA00002");
  manager().GameWillStart(kTitle);
  EXPECT_TRUE(task().hasFennox());

  bool running = false;
  EXPECT_EQ(OruAppUT::IsApplicationRunning(kTitle, running), 0);
  EXPECT_TRUE(running);
  manager().GameStopped(kTitle);
  OruAppUT::IsApplicationRunning(kTitle, running);
  EXPECT_FALSE(running);
  engine_.reset();
}

TEST_F(FennoxTaskTest, AGameDoesNotWaitForAnEngineThatWillNotCome) {
  EXPECT_EQ(manager().GameWillStart(kTitle), 0) << "without executors";

  script_.prepare = [](auto&) { return kFailed; };
  manager().StartExecutors();
  EXPECT_EQ(manager().GameWillStart(kTitle), 0) << "every run fails early, and comes again";

  for (const bool shut_down : {false, true}) {
    const auto manager = OruTaskManager::GetInstance();
    manager->taskFetchLock(1);
    manager->startDownloadTask(1);
    const std::jthread game([&] { manager->GameWillStart(kTitle); });
    shut_down ? kroDrebTerm() : task().Cancel();
  }
}

TEST_F(FennoxTaskTest, WritesTheStatusFromWhatIsStored) {
  constexpr char kPath[] = "/user/data/kro_coredumps/status.xml";
  const auto document = [&] {
    EXPECT_EQ(manager().snapshot(kTitle, kPath), 0);
    return ReadFile(Host("data/kro_coredumps/status.xml"));
  };
  WriteFile(Host("app/KXTA00001/app.pkg"), SamplePackage());
  create_directories(Host("data/kro_coredumps"));
  EXPECT_THAT(document(), HasSubstr("<scenario>0 1 3</scenario>"));

  OruParamTransaction::set(1, key::kFennoxToDoList, OruFennoxToDoList{{3, 3}, {1, 3}});
  OruParamTransaction::set(1, key::kFennoxEngineStatus, OruFennoxLocusList{3});
  EXPECT_THAT(document(), testing::AllOf(HasSubstr("<scenario>3 1</scenario>"),
                                         HasSubstr(R"(<chunk id="0" locus="3")"),
                                         HasSubstr(R"(chunk_count="4")")));
  EXPECT_EQ(manager().snapshot("KXTA00002", kPath), kTaskNotFound);
  EXPECT_EQ(manager().snapshot(kTitle, "/user/status.xml"), kRefused);
}

TEST_F(FennoxTaskTest, AGameDoesNotStartATaskThatWasStoppedOnPurpose) {
  script_.prepare = [](auto& act) { return act.noRequeue(kFailed); };
  EXPECT_EQ(engine_->Run(1).state, kStopped);
  manager().stopDownloadTask(1);
  manager().StartExecutors();
  manager().GameWillStart(kTitle);
  EXPECT_EQ(script_.attempts, 1);
}

TEST_F(FennoxTaskTest, AGameDoesNotWaitForATaskThatIsBeingDeleted) {
  script_.prepare = [](auto& act) { return act.noRequeue(kFailed); };
  EXPECT_EQ(engine_->Run(1).state, kStopped);
  Store(2, {{key::kTitleId, kTitle}, {key::kFennoxLanguageMask, uint64_t{1}}});
  engine_->Restart();
  manager().taskFetchLock(1);
  manager().StartExecutors();
  const auto start_game_and_fail = [&](const SystemCall&) {
    manager().GameWillStart(kTitle);
    return EIO;
  };
  InterceptCalls({SYS_renameat}, start_game_and_fail,
                 [&] { EXPECT_EQ(manager().createFennoxTask(2), kRefused); });
  EXPECT_EQ(manager().createFennoxTask(2), 0) << "this call deletes it";
}

}  // namespace
}  // namespace oru
