// How long the push client waits before it tries again. Each delay has a random part of up to a
// half (platform::Spread).
#pragma once

#include <chrono>
#include <cstdint>

#include "platform/clock.h"

namespace kro::yn::push {

// Returns the delay before something that the server has refused is tried again. It is at least the
// interval that the server has named, in seconds. But an interval of more than an hour counts as an
// hour, and 0 as a minute.
std::chrono::milliseconds RetryDelay(uint32_t retry_interval);

// The delays between attempts to connect.
//
// The first attempt after a session has ended is a quick one: it comes after a second. If the
// session has lasted less than a minute, the delay is twice as long as the last time, up to a
// minute. Otherwise a server that accepts the connection and then ends it would be asked every
// second. All other attempts wait for RetryDelay.
class ReconnectDelay {
 public:
  // Takes note that a session has been established.
  void SetEstablished();

  // Returns the delay before the next attempt. It can be a quick one after a session or an attempt
  // to connect has ended, but not after another failure. The server's `retry_interval` also counts
  // for the attempts after the next one, unless it is 0.
  std::chrono::milliseconds Next(bool session_ended, uint32_t retry_interval);

 private:
  // The interval that the server has named last. 0 if it has named none since a session was last
  // established.
  uint32_t retry_interval_ = 0;
  bool quick_attempt_made_ = false;
  std::chrono::seconds quick_delay_{1};
  platform::Deadline established_;
};

}  // namespace kro::yn::push
