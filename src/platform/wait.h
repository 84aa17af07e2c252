// The one way to wait. Deadlines are on the platform's monotonic clock: setting the time of day
// neither stretches nor ends a wait, and time that is moved (PassTime) does.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

#include "base/mutex.h"
#include "platform/clock.h"

namespace platform {

// A condition variable for any class with Lock and Unlock. The waits are called with that mutex
// held once; it is given back meanwhile. They may end for no reason, so they belong in a loop, or
// take the `done` that they wait for. The condition outlives its waits.
class Condition {
 public:
  Condition() { base::AnnounceNewLock(&inner_); }

  void NotifyOne();
  void NotifyAll();

  // False when the deadline has passed.
  template <typename M>
  bool WaitUntil(M& mutex, Deadline deadline) REQUIRES(mutex) {
    const uint64_t seen = Notifications();
    base::Unlock meanwhile(mutex);
    return AwaitNotification(seen, deadline);
  }
  template <typename M>
  void Wait(M& mutex) REQUIRES(mutex) {
    WaitUntil(mutex, kNever);
  }

  // Returns `done()`, which is asked with the mutex held: mark the lambda REQUIRES(mutex).
  template <typename M, typename Done>
  bool WaitUntil(M& mutex, Deadline deadline, Done done) REQUIRES(mutex) NO_THREAD_SAFETY_ANALYSIS {
    // The check can't see that `mutex` is the one that `done` names.
    while (!done()) {
      if (!WaitUntil(mutex, deadline)) return done();
    }
    return true;
  }
  template <typename M, typename Done>
  void Wait(M& mutex, Done done) REQUIRES(mutex) {
    WaitUntil(mutex, kNever, done);
  }

 private:
  uint64_t Notifications();
  bool AwaitNotification(uint64_t seen, Deadline deadline);

  std::mutex inner_;
  std::condition_variable changed_;
  uint64_t notifications_ = 0;
};

// Signals don't end it.
void SleepUntil(Deadline deadline);
template <typename Rep, typename Period>
void Sleep(std::chrono::duration<Rep, Period> time) {
  SleepUntil(After(time));
}

// For a wait that the host does, in an epoll set say, and that moved time is to end all the same.
// While this object lives, `wake` is called when time is moved to `deadline` or towards it. Make it
// before the time that is left is worked out. `wake` runs under the lock of all timed waits, so it
// only pokes the waiter and takes no lock that is held around a wait.
class WhenTimePasses {
 public:
  WhenTimePasses(Deadline deadline, std::function<void()> wake);
  ~WhenTimePasses();
  WhenTimePasses(const WhenTimePasses&) = delete;
  WhenTimePasses& operator=(const WhenTimePasses&) = delete;

 private:
  friend void WakeTimedWaits();
  friend std::vector<Deadline> PendingDeadlines();

  const Deadline deadline_;
  const std::function<void()> wake_;
  WhenTimePasses* next_ = nullptr;
};

// For the clock, when it has been moved.
void WakeTimedWaits();

// For tests, which must not move time before a thread has begun its wait: the deadlines of all that
// wait now, the earliest first.
std::vector<Deadline> PendingDeadlines();

}  // namespace platform
