// The condition variable of the framework (qam). It belongs to one mutex. Nothing in this process
// uses it.
#pragma once

#include <cstdint>

#include "common_lib/qam/thread/mutex.h"
#include "platform/wait.h"

namespace qam::thread {

class Cond {
 public:
  // `mutex` must outlive this object. The name and the option aren't used.
  explicit Cond(Mutex& mutex, const char* name = nullptr, int32_t option = 0);
  Cond(const Cond&) = delete;
  Cond& operator=(const Cond&) = delete;

  // Waits until another thread calls Notify or NotifyAll, for at most `ms` milliseconds. If `ms` is
  // 0 or less, there is no limit.
  //
  // The caller must hold the mutex. Wait unlocks it while it waits, and locks it again before it
  // returns. Returns 1 if the time has run out, otherwise 0. The notification may have been
  // meant for another thread, so the caller has to check what it waits for.
  int32_t Wait(int32_t ms);

  // Wakes one thread that waits.
  int32_t Notify();
  // Wakes all threads that wait.
  int32_t NotifyAll();

 private:
  Mutex& mutex_;
  platform::Condition condition_;
};

}  // namespace qam::thread
