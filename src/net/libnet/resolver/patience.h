// How long a lookup waits for each name server, and how many times it asks all of them. A round
// asks each server once. Times are in microseconds.
//
// By default (a time-out and retries of 0) a lookup that nobody answers gives up after 30 seconds
// with one server, and after 32 seconds with two.
#pragma once

#include <cstdint>
#include <optional>

namespace net::dns {

struct Patience {
  // Makes the patience from the arguments of kroNetResolverStartNtoa. Returns nothing if they
  // aren't allowed: `timeout` is 0 or at least a second, and `retries` isn't negative. A time-out
  // of less than two seconds is raised to two seconds. The lookup then makes one retry fewer, but
  // at least one.
  static std::optional<Patience> Of(int32_t timeout, int32_t retries);

  // Returns how long each server has to answer. In the first round, which is 0, that is
  // `first_timeout`. In each later round the time doubles, and the servers share it. It is never
  // more than 36 minutes.
  int32_t Timeout(int64_t round, int32_t servers) const;

  int32_t first_timeout;
  int32_t last_round;
};

}  // namespace net::dns
