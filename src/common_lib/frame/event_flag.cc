#include "common_lib/frame/event_flag.h"

namespace frame {

void EventFlag::Set(uint64_t bits) {
  base::Lock hold(mutex_);
  bits_ |= bits;
  changed_.NotifyAll();
}

uint64_t EventFlag::Take(uint64_t wanted) {
  base::Lock hold(mutex_);
  const uint64_t taken = bits_ & wanted;
  bits_ &= ~wanted;
  return taken;
}

bool EventFlag::Wait(uint64_t wanted, platform::Deadline deadline) {
  base::Lock hold(mutex_);
  return changed_.WaitUntil(mutex_, deadline,
                            [&]() REQUIRES(mutex_) { return (bits_ & wanted) != 0; });
}

}  // namespace frame
