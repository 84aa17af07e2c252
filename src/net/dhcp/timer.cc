#include "net/dhcp/timer.h"

#include <algorithm>

#include "net/libnet/clock.h"

namespace net::dhcp {

int32_t TimerList::dhcp_timeprocess() {
  while (first_ != nullptr) {
    const int64_t left = first_->expiry_ - MonotonicTime();
    if (left > 1000) return static_cast<int32_t>(std::min<int64_t>(left, INT32_MAX) / 1000);
    Timer& due = *std::exchange(first_, first_->next_);
    std::exchange(due.action_, nullptr)();
  }
  return -1;
}

void Timer::dhcp_timeout(std::chrono::milliseconds delay, std::function<void()> action) {
  dhcp_timecan();
  expiry_ = MonotonicTime() + std::chrono::microseconds(delay).count();
  action_ = std::move(action);
  Timer** place = &list_.first_;
  while (*place != nullptr && (*place)->expiry_ <= expiry_) place = &(*place)->next_;
  next_ = std::exchange(*place, this);
  if (list_.first_ == this) list_.wake_();
}

void Timer::dhcp_timecan() {
  if (!armed()) return;
  Timer** place = &list_.first_;
  while (*place != this) place = &(*place)->next_;
  *place = next_;
  action_ = nullptr;
}

}  // namespace net::dhcp
