// How a check is ended from another thread. It is handed down to whatever waits for the network, so
// there is no moment at which a cancel is lost. It is for good, and serves one check at a time.
#pragma once

#include <cstdint>

#include "updater/events/updater_error.h"
#include "yn/ynext/handle/handle.h"

namespace kro::Updater::Checker {

class Cancellation {
 public:
  Cancellation() { handle_.Init(); }

  void Cancel() { handle_.Cancel(kCheckCanceled); }
  bool canceled() const { return handle_.IsCanceled(); }

  // The result of `work()`, or kCheckCanceled for a cancel before its end. `abort()` makes it
  // return, also if it has yet to begin.
  int32_t Run(auto work, auto abort) { return yn::CallCancelable(&handle_, abort, work); }

 private:
  yn::Handle handle_;
};

}  // namespace kro::Updater::Checker
