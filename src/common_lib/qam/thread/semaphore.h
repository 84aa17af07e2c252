// The semaphore of the framework (qam): a count that threads take from and add to.
#pragma once

#include <semaphore.h>

#include <cstdint>

namespace qam::thread {

class Semaphore {
 public:
  // The name and the options aren't used.
  Semaphore(const char* name, int32_t initial_count, int32_t = 0, int32_t = 0);
  ~Semaphore();
  Semaphore(const Semaphore&) = delete;
  Semaphore& operator=(const Semaphore&) = delete;

  // Waits until the count is above 0, and takes one from it. Returns 0, or -1 if it fails.
  int32_t Acquire();
  // Adds one to the count, which wakes a thread that waits. Returns 0, or -1 if it fails.
  int32_t Release();

 private:
  sem_t semaphore_;
};

}  // namespace qam::thread
