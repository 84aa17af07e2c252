// The transfer engine as the main system runs it, with "/user" mounted for writing. A test that
// uses it links dreb_engine.
//
//   WriteStoredTask(device, 0x2a, task);
//   RunningEngine engine(oru::CreateActivity);
//   EXPECT_EQ(engine.Run(0x2a).error, 0);        // or: engine.manager().StartExecutors()
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <thread>

#include "dreb/engine/act.h"
#include "dreb/engine/dreb.h"
#include "dreb/engine/tasks/task_manager.h"
#include "platform/file.h"
#include "platform/wait.h"

// Starts the engine, and ends it with this object. If the test needs HTTP, start the socket layer
// first.
class RunningEngine {
 public:
  struct Status {
    KroDrebTaskState state;
    KroDrebTaskRunState run_state;
    int32_t error;
  };

  explicit RunningEngine(oru::OruTaskManager::ActivityFactory factory)
      : factory_(std::move(factory)) {
    EXPECT_EQ(platform::Unmount("/user", 0), 0);
    EXPECT_EQ(platform::Mount("/user", "/dev/da0x13.crypt", 0), 0);
    Start();
  }
  ~RunningEngine() { kroDrebTerm(); }

  // Ends the engine and starts it again. It then has the tasks that are on the disk, and no
  // executors.
  void Restart() {
    kroDrebTerm();
    Start();
  }

  // The manager lasts until the engine ends.
  oru::OruTaskManager& manager() const { return *oru::OruTaskManager::GetInstance(); }
  // The task lasts until the engine ends.
  template <typename Task = oru::OruTask>
  Task& task(KroDrebTaskId id) const {
    return static_cast<Task&>(*manager().Find(id));
  }

  Status StatusOf(KroDrebTaskId id) const {
    KroDrebTaskProgress progress = {};
    EXPECT_EQ(kroDrebGetTaskProgress(id, &progress), 0);
    return {oru::ProgressWord::State::Of(progress.word),
            oru::ProgressWord::RunState::Of(progress.word), progress.error};
  }
  // Runs the task once, on the calling thread, and returns its status afterwards.
  Status Run(KroDrebTaskId id) const {
    EXPECT_EQ(task(id).execute(), 0);
    return StatusOf(id);
  }

  // Returns a parameter of the task as it is on the disk.
  template <typename T>
  static T Stored(KroDrebTaskId id, oru::OruParamKey key) {
    T value{};
    EXPECT_EQ(oru::OruParamExtraction::get(id, key, value), 0) << "key " << key;
    return value;
  }

 private:
  void Start() {
    const KroDrebInitParam param = {};
    ASSERT_EQ(kroDrebInit(&param), 0);
    manager().SetActivityFactory(factory_);
  }

  const oru::OruTaskManager::ActivityFactory factory_;
};

// While this object lives, no wait of five seconds or less takes real time: a thread moves the
// clocks to the end of each one. The engine's pauses between attempts are such waits.
class SkippedPauses {
 public:
  SkippedPauses() = default;
  ~SkippedPauses() {
    done_ = true;
    thread_.join();
  }

 private:
  void Skip() {
    for (; !done_; std::this_thread::sleep_for(std::chrono::microseconds(500))) {
      const auto deadlines = platform::PendingDeadlines();
      if (deadlines.empty()) continue;
      const auto left = deadlines.front() - platform::Now();
      if (left > left.zero() && left <= std::chrono::seconds(5)) platform::PassTime(left);
    }
  }

  std::atomic<bool> done_ = false;
  std::thread thread_{[this] { Skip(); }};
};
