// A limit for all that a thread waits for on the network, however many calls that takes.
//
// The time-outs of sockets begin anew with each byte, so a peer that sends one byte now and then is
// never late by them.
#pragma once

#include <chrono>

namespace platform {

// While this object lives, no wait of its thread for a socket or an event set lasts beyond the
// deadline: the call then ends with -kTimedOut. Calls that need not wait still work.
class WaitLimit {
 public:
  // Like the time-outs of sockets, limits run in real time, also when other clocks are moved.
  struct Clock {
    using duration = std::chrono::nanoseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<Clock>;
    static constexpr bool is_steady = true;
    static time_point now();
  };
  using Deadline = Clock::time_point;
  static constexpr Deadline kNone = Deadline::max();

  // Within the scope of another limit, the earlier deadline holds.
  explicit WaitLimit(Deadline deadline);
  ~WaitLimit();
  WaitLimit(const WaitLimit&) = delete;
  WaitLimit& operator=(const WaitLimit&) = delete;

  // The deadline for the calling thread; kNone if it has no limit.
  static Deadline Current();
  // When that will be on the host's clock.
  static std::chrono::steady_clock::time_point InRealTime();
  static bool HasPassed() { return Current() != kNone && Clock::now() >= Current(); }

  // For tests: lets time pass for all limits. A running wait notices with the next byte.
  static void PassTime(std::chrono::nanoseconds time);

 private:
  const Deadline outer_;
};

}  // namespace platform
