// The mutexes of the framework (qam). To hold one until the end of a scope, use base::Lock.
//
// The functions return 0, or an error number of platform/errors.h as a positive number. The names
// and options that the constructors take aren't used.
#pragma once

#include <pthread.h>

#include <cstdint>

#include "base/thread_annotations.h"

namespace qam::thread {

// A mutex that its owner can't lock twice: the second Lock fails with platform::kDeadlock. An
// Unlock by a thread that doesn't own the mutex fails too.
class CAPABILITY("mutex") Mutex {
 public:
  explicit Mutex(const char* name = nullptr, int32_t option = 0);
  ~Mutex();
  Mutex(const Mutex&) = delete;
  Mutex& operator=(const Mutex&) = delete;

  int32_t Lock() ACQUIRE();
  int32_t Unlock() RELEASE();
  // Locks the mutex if nobody holds it and returns 0. Otherwise returns 1 without waiting.
  int32_t TryLock() TRY_ACQUIRE(false);

 private:
  pthread_mutex_t mutex_;
};

// A mutex that its owner may lock several times, and must unlock as often.
class CAPABILITY("mutex") RMutex {
 public:
  explicit RMutex(const char* name = nullptr, int32_t option = 0);
  ~RMutex();
  RMutex(const RMutex&) = delete;
  RMutex& operator=(const RMutex&) = delete;

  int32_t Lock() ACQUIRE();
  int32_t Unlock() RELEASE();
  // Locks the mutex if no other thread holds it and returns 0. Otherwise returns 1 without waiting.
  int32_t TryLock() TRY_ACQUIRE(false);

 private:
  pthread_mutex_t mutex_;
};

}  // namespace qam::thread
