#include "updater/checker/game/patch_check_cache.h"

#include <algorithm>

#include "base/text.h"
#include "common_lib/frame/no_memory.h"
#include "system/kernel/error.h"
#include "updater/update/console.h"

namespace kro::Updater::Checker {
namespace {

using base::FieldText;

constexpr size_t kMostRequests = 64;

bool IsSwitchedOff(const PatchCheckCache::Param& param) {
  return !(param.flags & KRO_UPSRV_CHECK_NEVER_SKIP) && IntegerSetting(setting::kPatchCheck) == 1;
}

// Returns the part of a result that the cache keeps.
PatchCheckCache::Result Summary(const PatchCheckCache::Result& result) {
  PatchCheckCache::Result summary = {};
  summary.status = result.status;
  std::ranges::copy(result.latestVersion, summary.latestVersion);
  summary.flags = result.flags;
  summary.requiredSystemVersion = result.requiredSystemVersion;
  summary.resultCode = result.resultCode;
  return summary;
}

}  // namespace

int32_t PatchCheckCache::Initialize() {
  int32_t error = check_thread_.Start("PatchChecker::Thread", [this] { ServeRequests(); });
  if (error == 0)
    error = update_thread_.Start("CacheUpdate::Thread", [this] { WakeEveryMinute(); });
  return kroKernelError(error);
}

void PatchCheckCache::Finalize() {
  {
    base::Lock hold(lock_);
    stopping_ = true;
    changed_.NotifyAll();
  }
  cancellation_.Cancel();
  update_thread_.Join();
  check_thread_.Join();
}

void PatchCheckCache::Check(PatchChecker& checker, const Param& param, Result* result) {
  *result = {};
  if (IsSwitchedOff(param)) return;
  KroUpsrvUpdateCheckCallbackEvent event = {};
  event.type = KRO_UPSRV_EVENT_GAME_CHECK;
  event.errorCode = checker.Check(param, result);
  event.gameParam = param;
  event.gameResult = *result;
  events_.Deliver(event);

  result->resultCode = event.errorCode;
  {
    base::Lock hold(lock_);
    results_[std::string(FieldText(param.titleId))] = Summary(*result);
  }
  if (param.flags & KRO_UPSRV_CHECK_DOWNLOAD) dispatcher_.PushTask(checker, param, *result);
}

int32_t PatchCheckCache::RequestCheck(const Param& param) {
  base::Lock hold(lock_);
  for (const Param& waiting : requests_) {
    if (FieldText(waiting.titleId) == FieldText(param.titleId)) return 0;
  }
  if (requests_.size() == kMostRequests) return kTooManyRequests;
  Param& request = requests_.emplace_back(param);
  request.marker = 0;
  request.mode = KRO_UPSRV_CHECK_MODE_FRESH;
  changed_.NotifyAll();
  return 0;
}

int32_t PatchCheckCache::Get(const Param& param, Result* result) const {
  *result = {};
  if (IsSwitchedOff(param)) return 0;
  base::Lock hold(lock_);
  const auto found = results_.find(FieldText(param.titleId));
  if (found == results_.end()) return kNotCached;
  *result = found->second;
  const auto installed = Update::PatchVersionNumber(FieldText(param.appVersion));
  if (!installed) return kBadArgument;
  if (installed >= Update::PatchVersionNumber(result->latestVersion)) {
    result->status = KRO_GAME_UPDATE_NO_PATCH;
  }
  return 0;
}

void PatchCheckCache::Clear(std::string_view title_id) {
  base::Lock hold(lock_);
  if (const auto found = results_.find(title_id); found != results_.end()) results_.erase(found);
}

void PatchCheckCache::ServeRequests() {
  base::Lock hold(lock_);
  for (;;) {
    while (requests_.empty() && !stopping_) changed_.Wait(lock_);
    if (stopping_) return;
    const Param request = requests_.front();
    requests_.pop_front();
    base::Unlock meanwhile(lock_);
    frame::OrNoMemory(kNoMemory, [&] {
      PatchChecker checker(cancellation_);
      Result result;
      Check(checker, request, &result);
      return 0;
    });
  }
}

// This thread is there to remove old results. But results never expire, so it has nothing to do.
void PatchCheckCache::WakeEveryMinute() {
  base::Lock hold(lock_);
  while (!stopping_) changed_.WaitUntil(lock_, platform::After(std::chrono::minutes(1)));
}

}  // namespace kro::Updater::Checker
