#include "common_lib/qam/thread/cond.h"

#include <chrono>

#include "platform/thread.h"

namespace qam::thread {

Cond::Cond(Mutex& mutex, const char*, int32_t) : mutex_(mutex) {
  pthread_cond_init(&condition_, nullptr);
}
Cond::~Cond() { pthread_cond_destroy(&condition_); }

int32_t Cond::Wait(int32_t ms) {
  if (ms < 1) {
    pthread_cond_wait(&condition_, &mutex_.mutex_);
    return 0;
  }
  const int32_t result =
      platform::TimedWait(&condition_, &mutex_.mutex_, std::chrono::milliseconds(ms));
  return result == platform::kTimedOut ? 1 : 0;
}

int32_t Cond::Notify() { return platform::ThreadResult(pthread_cond_signal(&condition_)); }
int32_t Cond::NotifyAll() { return platform::ThreadResult(pthread_cond_broadcast(&condition_)); }

}  // namespace qam::thread
