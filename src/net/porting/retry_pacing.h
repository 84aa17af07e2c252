// Slows down attempts that fail immediately, so that they don't keep the processor busy. Five
// retries in a row may each come less than a second after the one before. From the sixth on, each
// has to wait for a second.
#pragma once

#include <chrono>
#include <cstdint>

namespace net {

class RetryPacing {
 public:
  // Returns how long the next retry has to wait. `now` is the time when it is due, in microseconds
  // of the monotonic clock.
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
