// The object behind the functions of upsrv.h and upsrv_tasks.h. It owns all other parts of the
// updater.
#pragma once

#include <cstdint>

#include "common_lib/frame/instance.h"
#include "common_lib/qam/job/job_queue.h"
#include "updater/checker/check_handle.h"
#include "updater/checker/game/patch_check_cache.h"
#include "updater/checker/system/cache.h"
#include "updater/checker/update_task_dispatcher.h"
#include "updater/events/callback_slot.h"
#include "updater/scheduler/update_net_trigger.h"
#include "updater/scheduler/update_timer.h"
#include "updater/update/task_manager.h"

namespace kro::Updater {

class UpsrvCore {
 public:
  UpsrvCore();

  // Starts all parts. If one fails, the others work without it.
  void Start();
  void Terminate();

  // Does the work of kroUpsrvUpdateCheckDoCheckSystemInt.
  int32_t DoCheckSystem(UpsrvUpdateChecker& handle, const KroUpsrvUpdateCheckParam& param,
                        KroUpsrvUpdateCheckResult* result);
  // Does the work of kroUpsrvUpdateCheckDoCheckGameInt.
  int32_t DoCheckGame(UpsrvUpdateChecker& handle, const KroUpsrvUpdateCheckGameUpdateParam& param,
                      KroUpsrvUpdateCheckGameUpdateResult* result);

  CallbackSlot& events() { return events_; }
  Update::TaskManager& task_manager() { return task_manager_; }
  Checker::PatchCheckCache& patch_cache() { return patch_cache_; }
  Scheduler::UpdateTimer& timer() { return timer_; }

 private:
  Scheduler::CheckCalls Calls();
  bool IsUpdateUnderWay();
  int32_t CheckFreshList(Checker::Cancellation& cancellation, const KroUpsrvUpdateCheckParam& param,
                         KroUpsrvUpdateCheckResult* result);

  // The parts are in an order in which each uses only those before it.
  CallbackSlot events_;
  Update::TaskManager task_manager_;
  Checker::UpdateTaskDispatcher dispatcher_{task_manager_};
  Checker::PatchCheckCache patch_cache_{dispatcher_, events_};
  Checker::Cache list_cache_;
  qam::job::JobQueue job_queue_;  // nothing in this process gives it a job
  Scheduler::UpdateTimer timer_{Calls(), events_};
  Scheduler::UpdateNetTrigger net_trigger_{Calls()};
};

constexpr frame::Refusals kCoreRefusals = {.not_initialized = kNotInitialized,
                                           .already_initialized = kAlreadyInitialized,
                                           .null_pointer = kBadArgument,
                                           .no_memory = kNoMemory};
using TheCore = frame::Instance<UpsrvCore, kCoreRefusals>;

}  // namespace kro::Updater
