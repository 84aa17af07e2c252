#include "common_lib/qam/thread/cond.h"

#include <chrono>

namespace qam::thread {

Cond::Cond(Mutex& mutex, const char*, int32_t) : mutex_(mutex) {}

// The compiler's lock check can't see that the mutex which the caller holds is `mutex_`.
int32_t Cond::Wait(int32_t ms) NO_THREAD_SAFETY_ANALYSIS {
  const auto deadline = ms < 1 ? platform::kNever : platform::After(std::chrono::milliseconds(ms));
  return condition_.WaitUntil(mutex_, deadline) ? 0 : 1;
}

int32_t Cond::Notify() {
  condition_.NotifyOne();
  return 0;
}

int32_t Cond::NotifyAll() {
  condition_.NotifyAll();
  return 0;
}

}  // namespace qam::thread
