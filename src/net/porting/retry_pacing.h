// Keeps attempts that fail at once from following each other too closely. Of retries that each come
// less than a second after the one before, the sixth and all later ones wait a second.
#pragma once

#include <chrono>
#include <cstdint>

namespace net {

class RetryPacing {
 public:
  // Notes a retry that is due at `now`, in microseconds of the monotonic clock, and says how long
  // it is to wait.
  std::chrono::microseconds Delay(int64_t now) {
    const bool hasty = now - last_retry_ < kPause.count();
    hasty_retries_ = hasty ? hasty_retries_ + 1 : 0;
    const auto delay = hasty_retries_ > kHastyRetriesAllowed ? kPause : kPause.zero();
    last_retry_ = now + delay.count();
    return delay;
  }

 private:
  static constexpr std::chrono::microseconds kPause = std::chrono::seconds(1);
  static constexpr uint64_t kHastyRetriesAllowed = 5;

  uint64_t hasty_retries_ = 0;
  int64_t last_retry_ = -kPause.count();
};

}  // namespace net
