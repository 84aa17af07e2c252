#include "yn_push/core/retry_delay.h"

#include <algorithm>
#include <utility>

#include "platform/random.h"

namespace kro::yn::push {

using namespace std::chrono_literals;

std::chrono::milliseconds RetryDelay(uint32_t retry_interval) {
  return platform::Spread(
      retry_interval != 0 ? std::min<std::chrono::seconds>(retry_interval * 1s, 1h) : 60s);
}

void ReconnectDelay::SetEstablished() {
  retry_interval_ = 0;
  quick_attempt_made_ = false;
  established_ = platform::Now();
}

bool ReconnectDelay::SessionIsShort() const { return platform::Now() - established_ < 1min; }

std::chrono::milliseconds ReconnectDelay::Next(bool session_ended, uint32_t retry_interval) {
  if (retry_interval != 0) retry_interval_ = retry_interval;
  const bool quick = session_ended && !quick_attempt_made_;
  quick_attempt_made_ = session_ended;
  if (!quick) return RetryDelay(retry_interval_);
  if (!SessionIsShort()) quick_delay_ = 1s;
  const auto longer = std::min<std::chrono::seconds>(2 * quick_delay_, 1min);
  return platform::Spread(std::exchange(quick_delay_, longer));
}

}  // namespace kro::yn::push
