// The framework's mutexes. Results are 0 or the thread library's error number, positive.
//
// The names and options are accepted for the callers' sake and not used. Hold one in a scope with
// base::Lock.
#pragma once

#include <pthread.h>

#include <cstdint>

#include "base/thread_annotations.h"

namespace qam::thread {

// A plain, error-checking mutex: a second Lock by its owner fails with the deadlock error and takes
// nothing, and an Unlock by another thread fails too. Code that holds it across a nested call
// passes the hold down; it does not lock again.
class CAPABILITY("mutex") Mutex {
 public:
  explicit Mutex(const char* name = nullptr, int32_t option = 0);
  ~Mutex();
  Mutex(const Mutex&) = delete;
  Mutex& operator=(const Mutex&) = delete;

  int32_t Lock() ACQUIRE();
  int32_t Unlock() RELEASE();
  // 0 when the caller has taken the mutex, 1 when it is held already.
  int32_t TryLock() TRY_ACQUIRE(false);

 private:
  pthread_mutex_t mutex_;
};

// A recursive mutex: its owner may lock it again and unlocks it as often.
class CAPABILITY("mutex") RMutex {
 public:
  explicit RMutex(const char* name = nullptr, int32_t option = 0);
  ~RMutex();
  RMutex(const RMutex&) = delete;
  RMutex& operator=(const RMutex&) = delete;

  int32_t Lock() ACQUIRE();
  int32_t Unlock() RELEASE();
  int32_t TryLock() TRY_ACQUIRE(false);

 private:
  pthread_mutex_t mutex_;
};

}  // namespace qam::thread
