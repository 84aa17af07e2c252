// A limit for all that a thread waits for on the network, however many calls that takes.
//
// The time-outs of sockets begin anew with each byte, so a peer that sends one byte now and then is
// never late by them.
#pragma once

#include "platform/clock.h"

namespace platform {

// While this object lives, no wait of its thread for a socket or an event set lasts beyond the
// deadline: the call ends with -kTimedOut. Calls that need not wait still work. Moved time counts.
class WaitLimit {
 public:
  // Within the scope of another limit, the earlier deadline holds.
  explicit WaitLimit(Deadline deadline);
  ~WaitLimit();
  WaitLimit(const WaitLimit&) = delete;
  WaitLimit& operator=(const WaitLimit&) = delete;

  // The deadline for the calling thread; kNever if it has no limit.
  static Deadline Current();
  // When that will be on the host's clock, unless time is moved.
  static std::chrono::steady_clock::time_point CurrentInRealTime();

 private:
  const Deadline outer_;
};

}  // namespace platform
