#include "net/porting/event_flag.h"

namespace net {

void EventFlag::Set(uint32_t bits) {
  base::Lock hold(mutex_);
  bits_ |= bits;
  changed_.notify_one();
}

uint32_t EventFlag::Take(uint32_t wanted) {
  base::Lock hold(mutex_);
  const uint32_t taken = bits_ & wanted;
  bits_ &= ~wanted;
  return taken;
}

bool EventFlag::Wait(uint32_t wanted, std::chrono::microseconds timeout) {
  base::Lock hold(mutex_);
  return changed_.wait_for(mutex_, timeout,
                           [&]() REQUIRES(mutex_) { return (bits_ & wanted) != 0; });
}

}  // namespace net
