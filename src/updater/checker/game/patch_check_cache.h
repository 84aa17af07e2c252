// Every check for patches goes through this cache. It reports the check as an event, remembers its
// result, and hands the packages that it has found to the dispatcher, if the caller wants them
// downloaded.
//
// The setting PatchCheck can switch the checks off: if it is 1, the answer is a result of zeros,
// and nothing else happens. The flag KRO_UPSRV_CHECK_NEVER_SKIP overrides the setting.
//
// Any thread may call it. No lock is held while a check runs.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "platform/wait.h"
#include "updater/checker/game/patch_checker.h"
#include "updater/checker/update_task_dispatcher.h"
#include "updater/events/callback_slot.h"

namespace kro::Updater::Checker {

class PatchCheckCache {
 public:
  using Param = KroUpsrvUpdateCheckGameUpdateParam;
  using Result = KroUpsrvUpdateCheckGameUpdateResult;

  // `dispatcher` and `events` must live longer than the cache.
  PatchCheckCache(UpdateTaskDispatcher& dispatcher, CallbackSlot& events)
      : dispatcher_(dispatcher), events_(events) {}
  ~PatchCheckCache() { Finalize(); }

  // Starts the cache's two threads.
  int32_t Initialize();
  // Cancels the check that the cache's own thread is running, and ends both threads.
  void Finalize();

  // Runs a check on the caller's thread. The result's `resultCode` says whether it has succeeded.
  void Check(PatchChecker& checker, const Param& param, Result* result);
  // Leaves a check to the cache's own thread. Does nothing if the title is already waiting. Returns
  // kTooManyRequests if 64 titles are waiting.
  int32_t RequestCheck(const Param& param);

  // Reads the title's last result, however old. If the title has been brought up to date since
  // then, the status says that there is no patch. Returns kNotCached if there is no result, and
  // kBadArgument if `appVersion` has no final NUL.
  int32_t Get(const Param& param, Result* result) const;
  // Forgets the title's result.
  void Clear(std::string_view title_id);

 private:
  void ServeRequests();
  void WakeEveryMinute();

  UpdateTaskDispatcher& dispatcher_;
  CallbackSlot& events_;

  mutable base::Mutex lock_;
  std::map<std::string, Result, std::less<>> results_ GUARDED_BY(lock_);
  std::deque<Param> requests_ GUARDED_BY(lock_);
  bool stopping_ GUARDED_BY(lock_) = false;
  platform::Condition changed_;

  Cancellation cancellation_;  // for the checks of `check_thread_`
  platform::Thread check_thread_;
  platform::Thread update_thread_;
};

}  // namespace kro::Updater::Checker
