// A condition variable bound to one mutex.
#pragma once

#include <cstdint>

#include "common_lib/qam/thread/mutex.h"
#include "platform/wait.h"

namespace qam::thread {

class Cond {
 public:
  // `mutex` outlives this object. The name and the option are not used.
  explicit Cond(Mutex& mutex, const char* name = nullptr, int32_t option = 0);
  Cond(const Cond&) = delete;
  Cond& operator=(const Cond&) = delete;

  // Called with the mutex held, which is given back while waiting and held again on return. Waits
  // for a notification, at most `ms` milliseconds when that is 1 or more. 1 when the time ran out,
  // else 0, also when woken for no reason.
  int32_t Wait(int32_t ms);

  int32_t Notify();     // wakes one waiter
  int32_t NotifyAll();  // wakes all

 private:
  Mutex& mutex_;
  platform::Condition condition_;
};

}  // namespace qam::thread
