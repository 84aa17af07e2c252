#include "net/dhcp/timer.h"

namespace net::dhcp {

platform::Deadline TimerList::dhcp_timeprocess() {
  while (Timer* first = armed_.first()) {
    if (first->deadline > platform::After(std::chrono::milliseconds(1))) return first->deadline;
    armed_.Remove(*first);
    std::exchange(first->action_, nullptr)();
  }
  return platform::kNever;
}

void Timer::dhcp_timeout(std::chrono::milliseconds delay, std::function<void()> action) {
  dhcp_timecan();
  deadline = platform::After(delay);
  action_ = std::move(action);
  list_.armed_.Insert(*this);
  if (list_.armed_.first() == this) list_.wake_();
}

void Timer::dhcp_timecan() {
  if (armed()) list_.armed_.Remove(*this);
  action_ = nullptr;
}

}  // namespace net::dhcp
