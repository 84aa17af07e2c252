// What the notices have told one run of a play-while-installing task, and the run's way to wait for
// them. Safe from any thread.
//
// As a token it stops a transfer at the next block whenever the run is interrupted; it never aborts
// a request.
#pragma once

#include "base/mutex.h"
#include "dreb/base/cancel.h"
#include "platform/wait.h"

namespace oru {

struct RunFlags {
  bool cancelled = false;  // this and the next stay set
  bool disc_ejected = false;
  bool suspended = false;
  bool modified = false;  // the game wants other chunks than when the pass began
  bool game_running = false;
  bool game_suspended = false;

  bool Interrupted() const { return cancelled || disc_ejected || suspended || modified; }
};

class RunCondition : public OruCancel {
 public:
  RunFlags Get() const {
    base::Lock hold(mutex_);
    return flags_;
  }
  bool IsCanceled() const override { return Get().Interrupted(); }

  void Set(bool RunFlags::*flag, bool value) {
    base::Lock hold(mutex_);
    flags_.*flag = value;
    changed_.NotifyAll();
  }
  // For what was so before the run listened. `is_so` is asked under the mutex, so a notice of the
  // opposite is not overtaken by an older answer.
  void SetIf(bool RunFlags::*flag, auto is_so) {
    base::Lock hold(mutex_);
    if (is_so()) flags_.*flag = true;
  }

  // Until `done(flags)` or the deadline; gives the flags of that moment.
  RunFlags Wait(platform::Deadline deadline, auto done) {
    base::Lock hold(mutex_);
    changed_.WaitUntil(mutex_, deadline, [&]() REQUIRES(mutex_) { return done(flags_); });
    return flags_;
  }

 private:
  mutable base::Mutex mutex_;
  platform::Condition changed_;
  RunFlags flags_ GUARDED_BY(mutex_);
};

}  // namespace oru
