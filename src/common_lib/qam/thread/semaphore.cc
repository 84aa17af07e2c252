/*
 * Wraps a POSIX semaphore for the threads of one process. The count keeps each Release until an
 * Acquire takes it, so a Release that comes first isn't lost.
 */
#include "common_lib/qam/thread/semaphore.h"

#include <cerrno>

namespace qam::thread {

Semaphore::Semaphore(const char*, int32_t initial_count, int32_t, int32_t) {
  sem_init(&semaphore_, 0, static_cast<unsigned>(initial_count));
}
Semaphore::~Semaphore() { sem_destroy(&semaphore_); }

int32_t Semaphore::Acquire() {
  int result;
  do {
    result = sem_wait(&semaphore_);
  } while (result != 0 && errno == EINTR);  // a signal must not end the wait
  return result;
}

int32_t Semaphore::Release() { return sem_post(&semaphore_); }

}  // namespace qam::thread
