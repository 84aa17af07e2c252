// Timers on the platform's monotonic clock. A list and its timers are not safe from several
// threads: their owner's lock guards them.
#pragma once

#include <chrono>
#include <functional>
#include <utility>

#include "common_lib/frame/deadline_list.h"
#include "platform/clock.h"

namespace net::dhcp {

class Timer;

// The armed timers, the earliest first. Outlives its timers.
class TimerList {
 public:
  // `wake` is called when a timer is armed that comes before all others.
  explicit TimerList(std::function<void()> wake) : wake_(std::move(wake)) {}
  TimerList(const TimerList&) = delete;
  TimerList& operator=(const TimerList&) = delete;

  // Fires the timers that are due or within a millisecond of it; equal ones in the order of their
  // arming. Returns when the next one is due, platform::kNever if there is none.
  platform::Deadline dhcp_timeprocess();

 private:
  friend class Timer;
  using Armed = frame::DeadlineList<Timer, frame::Ties::kFirstArmedFirst>;

  const std::function<void()> wake_;
  Armed armed_;
};

// Needs no memory but its own, so arming cannot fail. Its end cancels it.
class Timer {
 public:
  explicit Timer(TimerList& list) : list_(list) {}
  ~Timer() { dhcp_timecan(); }
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;

  // Arms it, in place of what it was armed for. When `action` runs the timer is not armed any more;
  // the action may arm it again, or destroy it.
  void dhcp_timeout(std::chrono::milliseconds delay, std::function<void()> action);
  // Cancels it, if it is armed.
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
