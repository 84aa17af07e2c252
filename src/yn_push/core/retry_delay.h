// How long the push client waits before it tries again. Each delay is made longer at random, by up
// to a half (platform::Spread).
#pragma once

#include <chrono>
#include <cstdint>

#include "platform/clock.h"

namespace kro::yn::push {

// Returns the delay before a failed request or attempt is repeated. It is at least
// `retry_interval`, the number of seconds that the server has requested. More than an hour counts
// as an hour, and 0 as a minute.
std::chrono::milliseconds RetryDelay(uint32_t retry_interval);

// The delays between attempts to connect.
//
// The first attempt after a session has ended is a quick one: it comes after a second. If the
// session has lasted less than a minute, the delay is twice as long as the last time, up to a
// minute. Without this, the client would connect every second to a server that accepts each
// connection and then ends it. All other attempts wait for RetryDelay.
class ReconnectDelay {
 public:
  // Call this when a session has been established.
  void SetEstablished();
  // Returns whether the last session was established less than a minute ago.
  bool SessionIsShort() const;

  // Returns the delay before the next attempt. `session_ended` means that a session or an attempt
  // to connect has ended, and that nothing else has failed. Only then can the next attempt be a
  // quick one. `retry_interval` is the interval that the server has requested, or 0. It applies
  // until the server requests another one or a session is established.
  std::chrono::milliseconds Next(bool session_ended, uint32_t retry_interval);

 private:
  // The last interval that the server has requested. 0 if it hasn't requested any since a session
  // was last established.
  uint32_t retry_interval_ = 0;
  bool quick_attempt_made_ = false;
  std::chrono::seconds quick_delay_{1};
  platform::Deadline established_;
};

}  // namespace kro::yn::push
