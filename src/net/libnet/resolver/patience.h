// How long a lookup waits for each server, and how often it goes round them. Times are in
// microseconds.
#pragma once

#include <cstdint>
#include <optional>

namespace net::dns {

struct Patience {
  // From the arguments of a start; none if they are refused.
  static std::optional<Patience> Of(int32_t timeout, int32_t retries);

  // In round 0 each server has the whole first time-out. From then on it doubles with each round,
  // and the servers share it. Never more than 35 minutes.
  int32_t Timeout(int64_t round, int32_t servers) const;

  int32_t first_timeout;
  int32_t last_round;
};

}  // namespace net::dns
