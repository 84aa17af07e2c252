// Every check for patches goes through here: it is told as an event, its result is remembered, and
// what it has found goes to the dispatcher. Safe from any thread; checks run under no lock.
//
// With the setting PatchCheck at 1, a request without KRO_UPSRV_CHECK_NEVER_SKIP is answered with a
// result of zeros, and nothing else happens.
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

  // Both outlive the cache.
  PatchCheckCache(UpdateTaskDispatcher& dispatcher, CallbackSlot& events)
      : dispatcher_(dispatcher), events_(events) {}
  ~PatchCheckCache() { Finalize(); }

  // Starts the threads; ends them, and the check that one of them makes.
  int32_t Initialize();
  void Finalize();

  // How it has ended is in `resultCode`.
  void Check(PatchChecker& checker, const Param& param, Result* result);
  // The same on the check thread. A title waits only once.
  int32_t RequestCheck(const Param& param);

  // The title's last result, however old, as it stands for the version that is installed now.
  // kNotCached; kBadArgument for a version that is not terminated.
  int32_t Get(const Param& param, Result* result) const;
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

  Cancellation cancellation_;  // of the check thread
  platform::Thread check_thread_;
  platform::Thread update_thread_;
};

}  // namespace kro::Updater::Checker
