// A counting semaphore of this process.
#pragma once

#include <semaphore.h>

#include <cstdint>

namespace qam::thread {

class Semaphore {
 public:
  // Only the initial count matters.
  Semaphore(const char* name, int32_t initial_count, int32_t = 0, int32_t = 0);
  ~Semaphore();
  Semaphore(const Semaphore&) = delete;
  Semaphore& operator=(const Semaphore&) = delete;

  // 0, or -1 as the thread library.
  int32_t Acquire();  // waits until the count is above 0, then takes one
  int32_t Release();  // gives one and wakes a waiter

 private:
  sem_t semaphore_;
};

}  // namespace qam::thread
