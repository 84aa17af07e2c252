// A limit for the time that a thread spends waiting on the network, however many calls that takes.
//
// The time-outs of sockets aren't enough: they begin again with each call, so a peer that sends one
// byte now and then could keep the thread waiting forever.
#pragma once

#include <chrono>

#include "platform/clock.h"

namespace platform {

// While this object lives, no wait of its thread for a socket or an event set lasts beyond the
// deadline: the call that waits then returns -kTimedOut. Calls that don't have to wait still work.
class WaitLimit {
 public:
  // Limits run in real time, like the time-outs of sockets. They therefore have a clock of their
  // own, which doesn't move when a test advances the platform's other clocks.
  struct Clock : SteadyClock<Clock> {
    static time_point now();
  };
  using Deadline = Clock::time_point;
  // The deadline of a thread that has no limit.
  static constexpr Deadline kNone = Deadline::max();

  // If the thread has a limit already, the earlier of the two deadlines applies.
  explicit WaitLimit(Deadline deadline);
  // Sets the deadline `time` from now.
  explicit WaitLimit(std::chrono::nanoseconds time) : WaitLimit(Clock::now() + time) {}
  ~WaitLimit();
  WaitLimit(const WaitLimit&) = delete;
  WaitLimit& operator=(const WaitLimit&) = delete;

  // Returns the deadline that applies to the calling thread, or kNone.
  static Deadline Current();
  // Returns the same deadline on the host's own clock, for calls of Linux that wait.
  static std::chrono::steady_clock::time_point InRealTime();
  // Returns whether the calling thread's deadline has passed.
  static bool HasPassed() { return Current() != kNone && Clock::now() >= Current(); }

  // Advances the clock of the limits of all threads, and no other clock. A wait that is under way
  // notices that when the next byte arrives. Only tests call this.
  static void PassTime(std::chrono::nanoseconds time);

 private:
  const Deadline outer_;
};

}  // namespace platform
