// Waiting and sleeping, for all services. Deadlines are moments on the platform's monotonic clock
// (clock.h). A test that lets time pass (PassTime) therefore ends these waits early, while a change
// of the time of day has no effect on them.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

#include "base/mutex.h"
#include "platform/clock.h"

namespace platform {

// A condition variable that works with every mutex class that has Lock and Unlock. A thread that
// waits must hold the mutex, and must have locked it only once; the mutex is released during the
// wait.
//
// A notification may also end the wait of a thread that it wasn't meant for. Therefore, either wait
// in a loop, or pass the condition that you are waiting for as `done`.
class Condition {
 public:
  Condition() { base::AnnounceNewLock(&inner_); }

  // Wakes one of the threads that wait.
  void NotifyOne();
  // Wakes all threads that wait.
  void NotifyAll();

  // Waits for a notification. Returns false if the deadline has passed without one.
  template <typename M>
  bool WaitUntil(M& mutex, Deadline deadline) REQUIRES(mutex) {
    const uint64_t seen = Notifications();
    base::Unlock meanwhile(mutex);
    return AwaitNotification(seen, deadline);
  }
  // Waits for a notification, however long that takes.
  template <typename M>
  void Wait(M& mutex) REQUIRES(mutex) {
    WaitUntil(mutex, kNever);
  }

  // Waits until `done()` is true or the deadline has passed. Returns what `done()` has returned
  // last. `done` is called with the mutex held, so mark the lambda REQUIRES(mutex).
  template <typename M, typename Done>
  bool WaitUntil(M& mutex, Deadline deadline, Done done) REQUIRES(mutex) NO_THREAD_SAFETY_ANALYSIS {
    // The check can't see that `mutex` is the one that `done` names.
    while (!done()) {
      if (!WaitUntil(mutex, deadline)) return done();
    }
    return true;
  }
  // Waits until `done()` is true, however long that takes. `done` is called with the mutex held.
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

// Sleeps until the deadline. No signal ends the sleep.
void SleepUntil(Deadline deadline);
// Sleeps for that time. No signal ends the sleep.
template <typename Rep, typename Period>
void Sleep(std::chrono::duration<Rep, Period> time) {
  SleepUntil(After(time));
}

// Wakes a wait that the kernel makes (epoll, for example) when a test moves the clock towards
// `deadline` or past it. While this object lives, every PassTime calls `wake`, which makes the
// waiting thread check again how much time is left.
//
// Construct it before you work out for how long to wait, or a PassTime in between goes unnoticed.
// `wake` runs under the lock of all timed waits. It must therefore do nothing but end the wait, and
// must not take a lock that a thread holds while it begins or ends a wait.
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

// Makes all timed waits check again how much time is left. PassTime calls this after it has moved
// the clocks.
void WakeTimedWaits();

// Returns the deadlines of all timed waits that threads are in, the earliest first. Only tests call
// this: they must not let time pass before a thread has begun its wait. Most of them use
// AwaitTimedWait (tests/support/eventually.h), which is built on it.
std::vector<Deadline> PendingDeadlines();

}  // namespace platform
