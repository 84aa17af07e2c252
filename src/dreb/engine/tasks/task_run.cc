// A task's runs, and the functions that begin and end them.
#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <optional>
#include <utility>

#include "common_lib/frame/no_memory.h"
#include "dreb/base/ut.h"
#include "dreb/engine/act.h"
#include "dreb/engine/tasks/task_manager.h"
#include "platform/log.h"

namespace oru {
namespace {

constexpr uint32_t kPauseMs = 100;
constexpr std::chrono::milliseconds kFirstRest{100};
constexpr uint32_t kMostDoublings = 12;  // seven minutes

void LogAttempt(const OruTask& task, const char* what, int32_t retry, int32_t error = 0) {
  char cause[24] = "";
  if (error < 0) snprintf(cause, sizeof cause, "error=0x%x,", error);
  platform::Log("Task %08x : %016" PRIu64 " [type=%d,subtype=%d] : %s (%sretry=%d)\n", task.id(),
                OruUT::getProcessTime(), task.getType(), task.getSubType(), what, cause, retry);
}

}  // namespace

int32_t OruTask::execute() {
  if (OruUT::isShutdownRequested()) return 0;
  {
    base::Lock hold(mutex_);
    const KroDrebTaskState state = getState();
    if (state == KRO_DREB_TASK_STATE_RUNNING || state == KRO_DREB_TASK_STATE_FINISHED) {
      return kRefused;
    }
    SetState({KRO_DREB_TASK_STATE_RUNNING});
  }
  const uint64_t began = OruUT::getProcessTime();
  const Outcome outcome = Conclude(MakeAttempts());
  const uint64_t now = OruUT::getProcessTime();
  platform::Log("Task %08x : %016" PRIu64 "(%" PRIu64
                " msec) [type=%d,subtype=%d] : ended (state=%d,runstate=%d,error=0x%x)\n",
                id_, now, (now - began) / 1000, getType(), getSubType(), outcome.state,
                getRunStatus(), outcome.error);
  return 0;
}

std::unique_ptr<OruAct> OruTask::createNewActor() {
  const auto manager = OruTaskManager::GetInstance();
  return manager != nullptr ? manager->CreateActivity(*this) : nullptr;
}

uint64_t OruTask::TotalTransferred() const {
  base::Lock hold(status_mutex_);
  return progress_.total_transferred;
}

OruTask::Outcome OruTask::MakeAttempts() {
  std::optional<int32_t> budget;
  int32_t retries = 0, fresh_starts = 0;
  uint64_t furthest = TotalTransferred();
  while (!canceled_) {
    if (OruUT::isShutdownRequested()) return {KRO_DREB_TASK_STATE_WAITING};
    LogAttempt(*this, "started", retries);
    bool requeue = true;  // even if there is no memory for an activity
    const int32_t result = frame::OrNoMemory(kNoMemory, [&] {
      const std::unique_ptr<OruAct> activity = createNewActor();
      if (activity == nullptr) {
        platform::Log("[DREB] Task %08x : no activity\n", id_);
        requeue = false;
        budget = 0;
        return kBadData;
      }
      if (!budget) budget = activity->getRetryCount();
      const int32_t executed = activity->execute();
      requeue = activity->requeueOnError();
      return executed;
    });

    if (result >= 0) return {KRO_DREB_TASK_STATE_FINISHED};
    if (result == kStopQuietly || result == kCanceled) break;
    if (result == kRunAnew) {
      OruUT::sleep(kPauseMs);
      LogAttempt(*this, "rebooted", retries);
      continue;
    }
    if (requeue) return {KRO_DREB_TASK_STATE_WAITING};
    const uint64_t reached = TotalTransferred();
    // The service has replaced the source. It may do so again and again, but the task must end.
    if (reached < furthest && fresh_starts < budget.value_or(0)) {
      ++fresh_starts;
      furthest = 0;
    }
    if (reached > furthest) {
      furthest = reached;
      retries = 0;
    }
    if (retries >= budget.value_or(0)) return {KRO_DREB_TASK_STATE_STOPPED, result};
    ForgetRestTimes();
    OruUT::sleep(kPauseMs);
    LogAttempt(*this, "try again", ++retries, result);
  }
  return {KRO_DREB_TASK_STATE_STOPPED};
}

// Ends a run. If the task was started, stopped or interrupted during the run, or if the engine is
// ending, that decides its new state, and not the run's outcome. A finished task stays finished in
// any case.
OruTask::Outcome OruTask::Conclude(Outcome outcome) {
  base::Lock hold(mutex_);
  const bool again = std::exchange(enqueue_after_run_, false);
  if (again) canceled_ = false;
  if (outcome.state != KRO_DREB_TASK_STATE_FINISHED) {
    if (canceled_) {
      outcome.state = KRO_DREB_TASK_STATE_STOPPED;
    } else if (again || interrupted_ || OruUT::isShutdownRequested()) {
      outcome = {KRO_DREB_TASK_STATE_WAITING};
    }
  }
  cancel_allowed_ = true;
  if (outcome.state == KRO_DREB_TASK_STATE_WAITING && !again && !interrupted_) {
    Rest();
  } else {
    EndRest();
  }
  SetState(outcome);
  ++ended_runs_;
  return outcome;
}

// Delays the next run, which would probably fail again if it came immediately.
void OruTask::Rest() {
  base::Lock hold(status_mutex_);
  rest_end_ = platform::After(kFirstRest * (1 << std::min(rests_++, kMostDoublings)));
}

void OruTask::EndRest() {
  base::Lock hold(status_mutex_);
  rests_ = 0;
  rest_end_ = {};
}

platform::Deadline OruTask::getRestEnd() const {
  base::Lock hold(status_mutex_);
  return rest_end_;
}

int32_t OruTask::Cancel() {
  base::Lock hold(mutex_);
  if (!cancel_allowed_ && !OruUT::isShutdownRequested()) return kRefused;
  enqueue_after_run_ = false;
  if (!canceled_.exchange(true)) Tell(&IOruTaskListener::TaskCancelled);
  return 0;
}

void OruTask::ProhibitCancel() {
  base::Lock hold(mutex_);
  cancel_allowed_ = false;
}

void OruTask::AllowCancel() {
  base::Lock hold(mutex_);
  cancel_allowed_ = true;
}

void OruTask::Interrupt() {
  base::Lock hold(mutex_);
  interrupted_ = true;
  Tell(&IOruTaskListener::TaskCancelled);
}

int32_t OruTask::Enqueue() {
  base::Lock hold(mutex_);
  if (getState() == KRO_DREB_TASK_STATE_FINISHED) return kRefused;
  if (getState() == KRO_DREB_TASK_STATE_RUNNING) {
    enqueue_after_run_ = canceled_;
    return 0;
  }
  canceled_ = false;
  EndRest();
  return SetState({KRO_DREB_TASK_STATE_WAITING});
}

int32_t OruTask::Stop() {
  base::Lock hold(mutex_);
  if (const int32_t error = Cancel(); error < 0) return error;
  return getState() == KRO_DREB_TASK_STATE_WAITING ? SetState({KRO_DREB_TASK_STATE_STOPPED}) : 0;
}

bool OruTask::Retire() {
  base::Lock hold(mutex_);
  if (getState() == KRO_DREB_TASK_STATE_STOPPED) {
    SetField<TaskWord::State>(KRO_DREB_TASK_STATE_FINISHED);
  }
  return getState() == KRO_DREB_TASK_STATE_FINISHED;
}

}  // namespace oru
