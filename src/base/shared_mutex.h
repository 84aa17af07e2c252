// A lock for data that many threads read at the same time, while only one may change them.
#pragma once

#include <pthread.h>

#include "base/mutex.h"
#include "base/thread_annotations.h"

namespace base {

// A writer takes it with base::Lock (mutex.h), a reader with SharedLock. While a writer waits, new
// readers wait too, so writers always get their turn. A thread that holds the lock must not take it
// again, not even to read: it could wait for a writer that waits for it.
class CAPABILITY("mutex") SharedMutex {
 public:
  constexpr SharedMutex() { AnnounceNewLock(&lock_); }
  SharedMutex(const SharedMutex&) = delete;
  SharedMutex& operator=(const SharedMutex&) = delete;

  void Lock() ACQUIRE() { pthread_rwlock_wrlock(&lock_); }
  void Unlock() RELEASE() { pthread_rwlock_unlock(&lock_); }
  void LockShared() ACQUIRE_SHARED() { pthread_rwlock_rdlock(&lock_); }
  void UnlockShared() RELEASE_SHARED() { pthread_rwlock_unlock(&lock_); }

 private:
  pthread_rwlock_t lock_ = PTHREAD_RWLOCK_WRITER_NONRECURSIVE_INITIALIZER_NP;
};

// Holds `mutex` from here to the end of the scope, together with other readers.
class SCOPED_CAPABILITY SharedLock {
 public:
  explicit SharedLock(SharedMutex& mutex) ACQUIRE_SHARED(mutex) : mutex_(mutex) {
    mutex_.LockShared();
  }
  ~SharedLock() RELEASE() { mutex_.UnlockShared(); }
  SharedLock(const SharedLock&) = delete;
  SharedLock& operator=(const SharedLock&) = delete;

 private:
  SharedMutex& mutex_;
};

}  // namespace base
