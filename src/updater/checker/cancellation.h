// Lets another thread end a check. Every function that waits for the network on behalf of the check
// gets the same Cancellation, so a cancel is never lost between two of them. It serves one check at
// a time. It can't be reset: once it is cancelled, every later check that uses it ends at once.
#pragma once

#include <cstdint>

#include "updater/events/updater_error.h"
#include "yn/ynext/handle/handle.h"

namespace kro::Updater::Checker {

class Cancellation {
 public:
  Cancellation() { handle_.Init(); }

  void Cancel() { handle_.Cancel(kCheckCanceled); }
  bool IsCanceled() const { return handle_.IsCanceled(); }

  // Runs `work()` and returns its result, or kCheckCanceled if Cancel was called before its end.
  // Cancel calls `abort()`, which must make `work()` return, even if `work()` has not begun yet.
  int32_t Run(auto work, auto abort) { return yn::CallCancelable(&handle_, abort, work); }

 private:
  yn::Handle handle_;
};

}  // namespace kro::Updater::Checker
