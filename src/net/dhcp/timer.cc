#include "net/dhcp/timer.h"

#include <algorithm>

#include "net/libnet/clock.h"

namespace net::dhcp {

int32_t TimerList::dhcp_timeprocess() {
  while (Timer* first = armed_.first()) {
    const int64_t left = first->deadline - MonotonicTime();
    if (left > 1000) return static_cast<int32_t>(std::min<int64_t>(left, INT32_MAX) / 1000);
    armed_.Remove(*first);
    std::exchange(first->action_, nullptr)();
  }
  return -1;
}

void Timer::dhcp_timeout(std::chrono::milliseconds delay, std::function<void()> action) {
  dhcp_timecan();
  deadline = MonotonicTime() + std::chrono::microseconds(delay).count();
  action_ = std::move(action);
  list_.armed_.Insert(*this);
  if (list_.armed_.first() == this) list_.wake_();
}

void Timer::dhcp_timecan() {
  if (armed()) list_.armed_.Remove(*this);
  action_ = nullptr;
}

}  // namespace net::dhcp
