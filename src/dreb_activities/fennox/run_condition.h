// The flags of one run of a play-while-installing task. Notices from the task and the game set
// them, and the run can wait until they change. All calls may be made from any thread.
#pragma once

#include "base/mutex.h"
#include "dreb/base/cancel.h"
#include "platform/wait.h"

namespace oru {

struct RunFlags {
  bool canceled = false;      // stays set
  bool disc_ejected = false;  // stays set
  bool suspended = false;
  bool modified = false;  // the game has asked for other chunks since the pass began
  bool game_running = false;
  bool game_suspended = false;

  // Returns whether a running transfer has to stop.
  bool Interrupted() const { return canceled || disc_ejected || suspended || modified; }
};

// The object is also the cancel token of the run's transfers: it stops them at the next block when
// one of these flags interrupts the run. Only a cancel also aborts a request that is waiting.
class RunCondition : public OruCancel {
 public:
  RunFlags Get() const {
    base::Lock hold(mutex_);
    return flags_;
  }
  bool IsCanceled() const override { return Get().Interrupted(); }
  bool AwaitCancel(platform::Deadline deadline) const override {
    base::Lock hold(mutex_);
    return changed_.WaitUntil(mutex_, deadline,
                              [this]() REQUIRES(mutex_) { return flags_.Interrupted(); });
  }

  void Set(bool RunFlags::*flag, bool value) {
    base::Lock hold(mutex_);
    flags_.*flag = value;
    changed_.NotifyAll();
  }
  // Sets a flag if `is_so()` returns true. A run begins with this, because it has missed the
  // notices that came before it listened. `is_so` is called under the mutex, so that no contrary
  // notice can come between its answer and the change of the flag.
  void SetIf(bool RunFlags::*flag, auto is_so) {
    base::Lock hold(mutex_);
    if (is_so()) flags_.*flag = true;
  }

  // Waits until `done(flags)` returns true or the deadline has passed. Returns the flags at that
  // moment.
  RunFlags Wait(platform::Deadline deadline, auto done) {
    base::Lock hold(mutex_);
    changed_.WaitUntil(mutex_, deadline, [&]() REQUIRES(mutex_) { return done(flags_); });
    return flags_;
  }

 private:
  mutable base::Mutex mutex_;
  mutable platform::Condition changed_;
  RunFlags flags_ GUARDED_BY(mutex_);
};

}  // namespace oru
