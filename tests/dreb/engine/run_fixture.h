// The transfer engine, with activities whose steps a test defines.
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <optional>

#include "net/libnet/library.h"
#include "support/code.h"
#include "support/device_settings.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/running_engine.h"
#include "support/stored_task.h"
#include "system/kernel/process.h"
#include "system/user_service/user_service.h"

// An activity that calls the functions of a script, and counts attempts, ends and cancels in it.
class ScriptedActivity : public oru::OruAct {
 public:
  using Step = std::function<int32_t(ScriptedActivity&)>;
  struct Script {
    Step prepare = [](auto&) { return 0; };
    Step work = [](auto&) { return 0; };
    int32_t retries = 0;
    std::atomic<int> attempts = 0;
    std::atomic<int> ends = 0;
    std::atomic<int> cancels = 0;
  };

  ScriptedActivity(oru::OruTask& task, Script& script) : OruAct(task), script_(script) {}

  using OruAct::noRequeue;
  oru::OruTask& task() { return task_; }
  int32_t WorkUntilCanceled() {
    base::Lock hold(*mutex_);
    while (!cancel_.IsCanceled()) canceled_.Wait(*mutex_);
    return oru::kSourceEndedEarly;
  }

 private:
  int32_t getRetryCount() override { return script_.retries; }
  int32_t preProcess() override {
    ++script_.attempts;
    return script_.prepare(*this);
  }
  int32_t mainProcess() override { return script_.work(*this); }
  void postProcess() override { ++script_.ends; }
  void onCancelled() override {
    ++script_.cancels;
    base::Lock hold(*mutex_);
    canceled_.NotifyAll();
  }

  Script& script_;
  // The mutex is allocated separately, so that the sanitizer reports a cancel that comes after the
  // activity's end.
  const std::unique_ptr<base::Mutex> mutex_ = std::make_unique<base::Mutex>();
  platform::Condition canceled_;
};

class RunFixture : public DeviceTest {
 protected:
  static constexpr int32_t kUser = 0x10000001;
  static constexpr auto kStopped = KRO_DREB_TASK_STATE_STOPPED;
  static constexpr auto kWaiting = KRO_DREB_TASK_STATE_WAITING;
  static constexpr auto kRunning = KRO_DREB_TASK_STATE_RUNNING;
  static constexpr auto kFinished = KRO_DREB_TASK_STATE_FINISHED;

  RunFixture() {
    WriteSettings(device_,
                  "SystemSoftwareVersion = 1\nProductCode = 0x184\n"
                  "UserId[0] = 0x10000001\nUserAccountId[0] = 1\n");
    kroKernelRyxInit();
    kroUserServiceInitialize(nullptr);
    kroNetInit();
  }

  // Starts the engine, with the tasks that were stored before.
  void Start() {
    engine_.emplace(
        [this](oru::OruTask& task) { return std::make_unique<ScriptedActivity>(task, script_); });
  }
  // Stores a system update as a task, with some of its values changed.
  void Store(int32_t id, const StoredTask& changes = {}) {
    StoredTask task = StoredSystemUpdate(1);
    for (const auto& [key, value] : changes) task[key] = value;
    WriteStoredTask(device_, id, task);
  }
  oru::OruTaskManager& manager() { return engine_->manager(); }
  bool Reaches(int32_t id, KroDrebTaskState state) {
    return Eventually([&] { return engine_->StatusOf(id).state == state; });
  }
  // Returns the host's path of "/user/NAME".
  std::filesystem::path Host(const std::string& name) const {
    return device_.user_partition() / name;
  }

  ScriptedActivity::Script script_;
  std::optional<RunningEngine> engine_;
};
