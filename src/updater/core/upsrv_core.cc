#include "updater/core/upsrv_core.h"

#include <functional>

#include "base/text.h"
#include "common_lib/frame/no_memory.h"
#include "updater/events/updater_error.h"

namespace kro::Updater {
namespace {

constexpr qam::job::JobQueue::Option kJobQueueOption = {.priority = 767, .stack_size = 0x8000};

int32_t Answer(const Checker::UpdateChecker& checker, const KroUpsrvUpdateCheckParam& param,
               KroUpsrvUpdateCheckResult* result) {
  return checker.CheckForceSystemUpdate(param.forceLevel, base::FieldText(param.titleId), result);
}

}  // namespace

UpsrvCore::UpsrvCore() : job_queue_("KroUpsrvCoreJobQueue", &kJobQueueOption) {}

void UpsrvCore::Start() {
  task_manager_.Initialize();
  patch_cache_.Initialize();
  timer_.Initialize();
  net_trigger_.Initialize();
}

void UpsrvCore::Terminate() {
  net_trigger_.Finalize();
  timer_.Finalize();
  job_queue_.CancelAllItems();
  patch_cache_.Finalize();
  task_manager_.Finalize();
}

int32_t UpsrvCore::DoCheckSystem(UpsrvUpdateChecker& handle, const KroUpsrvUpdateCheckParam& param,
                                 KroUpsrvUpdateCheckResult* result) {
  *result = KRO_UPSRV_CHECK_RESULT_NONE;
  if (handle.cancellation.IsCanceled()) return kHandleCanceled;
  handle.patch_checker.reset();
  if (param.forceLevel == KRO_UPSRV_FORCE_LEVEL_AVAILABLE && IsUpdateUnderWay()) {
    *result = KRO_UPSRV_CHECK_RESULT_UPDATE;
    return 0;
  }
  Checker::UpdateChecker cached;
  switch (param.mode) {
    case KRO_UPSRV_CHECK_MODE_FRESH:
      return CheckFreshList(handle.cancellation, param, result);
    case KRO_UPSRV_CHECK_MODE_CACHED_OR_FRESH:
      if (param.flags & KRO_UPSRV_CHECK_NEVER_SKIP) return kBadArgument;
      if (list_cache_.GetUpdateChecker(&cached) == 0 && Answer(cached, param, result) == 0)
        return 0;
      return CheckFreshList(handle.cancellation, param, result);
    case KRO_UPSRV_CHECK_MODE_CACHED:
      if (param.flags & KRO_UPSRV_CHECK_NEVER_SKIP) return kBadArgument;
      if (list_cache_.GetUpdateChecker(&cached) == 0) return Answer(cached, param, result);
      *result = KRO_UPSRV_CHECK_RESULT_NOT_CACHED;
      return 0;
    case KRO_UPSRV_CHECK_MODE_CLEAR_CACHE:
      *result = KRO_UPSRV_CHECK_RESULT_CACHE_CLEARED;
      return list_cache_.Clear();
    default:
      return kBadArgument;
  }
}

int32_t UpsrvCore::DoCheckGame(UpsrvUpdateChecker& handle,
                               const KroUpsrvUpdateCheckGameUpdateParam& param,
                               KroUpsrvUpdateCheckGameUpdateResult* result) {
  *result = {};
  switch (param.mode) {
    case KRO_UPSRV_CHECK_MODE_CACHED_OR_FRESH:
      if (patch_cache_.Get(param, result) == 0) return 0;
      [[fallthrough]];
    case KRO_UPSRV_CHECK_MODE_FRESH:
      if (handle.cancellation.IsCanceled()) return kHandleCanceled;
      patch_cache_.Check(handle.patch_checker.emplace(handle.cancellation), param, result);
      return 0;
    case KRO_UPSRV_CHECK_MODE_CACHED:
      return patch_cache_.Get(param, result);
    case KRO_UPSRV_CHECK_MODE_CLEAR_CACHE:
      patch_cache_.Clear(base::FieldText(param.titleId));
      return 0;
    case KRO_UPSRV_CHECK_MODE_DUMP_CACHE:
      return 0;
  }
  return kBadArgument;
}

Scheduler::CheckCalls UpsrvCore::Calls() {
  return {std::bind_front(&UpsrvCore::DoCheckSystem, this),
          std::bind_front(&UpsrvCore::DoCheckGame, this)};
}

// Returns whether somebody has asked for the current update with kroUpsrvUpdateDoUpdate.
bool UpsrvCore::IsUpdateUnderWay() {
  Update::TaskInfo current;
  task_manager_.WithQueue([&](Update::TaskQueue& queue) { return queue.GetCurrentTask(&current); });
  return current.requester == Update::TaskRequester::kDoUpdate;
}

int32_t UpsrvCore::CheckFreshList(Checker::Cancellation& cancellation,
                                  const KroUpsrvUpdateCheckParam& param,
                                  KroUpsrvUpdateCheckResult* result) {
  Checker::UpdateChecker checker;
  KroUpsrvUpdateCheckCallbackEvent event = {};
  event.type = KRO_UPSRV_EVENT_SYSTEM_CHECK;
  event.errorCode = frame::OrNoMemory(kNoMemory, [&] {
    return checker.ParseUpdateList(param.flags & KRO_UPSRV_CHECK_NEVER_SKIP, cancellation);
  });
  bool available;
  checker.CheckSystemUpdate(&available);
  event.result = available;
  events_.Deliver(event);
  if (event.errorCode != 0) return event.errorCode;

  if (const int32_t code = Answer(checker, param, result)) return code;
  // While this console must be updated, no user can sign in. A list that says so may be forged,
  // because it comes over plain HTTP. It is therefore not cached, and applies only to this check.
  KroUpsrvUpdateCheckResult forced;
  checker.CheckForceSystemUpdate(KRO_UPSRV_FORCE_LEVEL_SYSTEM_1, {}, &forced);
  if (forced == KRO_UPSRV_CHECK_RESULT_UPDATE) {
    list_cache_.Clear();
  } else {
    list_cache_.Update(checker);
  }
  if (param.flags & KRO_UPSRV_CHECK_DOWNLOAD) dispatcher_.PushTask(checker, param.flags);
  return 0;
}

}  // namespace kro::Updater
