// Timers on the platform's monotonic clock. A list and its timers aren't thread-safe: their owner
// does the locking.
#pragma once

#include <chrono>
#include <functional>
#include <utility>

#include "common_lib/frame/deadline_list.h"
#include "platform/clock.h"

namespace net::dhcp {

class Timer;

// The armed timers, the earliest first. The list must outlive its timers.
class TimerList {
 public:
  // `wake` is called when a timer is armed that is due before all others.
  explicit TimerList(std::function<void()> wake) : wake_(std::move(wake)) {}
  TimerList(const TimerList&) = delete;
  TimerList& operator=(const TimerList&) = delete;

  // Runs the actions of all timers that are due now or within a millisecond. If several are due at
  // the same time, the one that was armed first comes first. Returns the deadline of the next
  // timer, or platform::kNever if there is none.
  platform::Deadline dhcp_timeprocess();

 private:
  friend class Timer;
  using Armed = frame::DeadlineList<Timer, frame::Ties::kFirstArmedFirst>;

  const std::function<void()> wake_;
  Armed armed_;
};

// Runs an action once, after a delay. The destructor cancels it. Arming a timer allocates no
// memory, so it can't fail.
class Timer {
 public:
  explicit Timer(TimerList& list) : list_(list) {}
  ~Timer() { dhcp_timecan(); }
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;

  // Arms the timer: `action` runs after `delay`. If the timer was already armed, the new delay and
  // action replace the old ones. The action may arm the timer again, or destroy it.
  void dhcp_timeout(std::chrono::milliseconds delay, std::function<void()> action);
  // Cancels the timer, if it is armed.
  void dhcp_timecan();

  bool armed() const { return action_ != nullptr; }

 private:
  friend class TimerList;
  friend TimerList::Armed;

  TimerList& list_;
  Timer* next = nullptr;
  platform::Deadline deadline;
  std::function<void()> action_;
};

}  // namespace net::dhcp
