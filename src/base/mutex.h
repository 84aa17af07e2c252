// The lock that the inside of this process uses, and the scoped holder for every kind of lock.
#pragma once

#include <mutex>
#include <type_traits>

#include "base/thread_annotations.h"

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

namespace base {

// For a lock's constructor. The thread sanitizer knows a lock by its address and does not see our
// heaps free memory, so it would hold a new lock to the order of an earlier one in its place.
constexpr void AnnounceNewLock([[maybe_unused]] void* lock) {
#ifdef __SANITIZE_THREAD__
  if (!std::is_constant_evaluated()) __tsan_mutex_destroy(lock, 0);
#endif
}

// Needs no initialiser at run time, so a static one is usable before `main`.
class CAPABILITY("mutex") Mutex {
 public:
  constexpr Mutex() { AnnounceNewLock(&mutex_); }
  void Lock() ACQUIRE() { mutex_.lock(); }
  void Unlock() RELEASE() { mutex_.unlock(); }

  // For std::condition_variable_any, which gives the lock back while it waits.
  void lock() ACQUIRE() { mutex_.lock(); }
  void unlock() RELEASE() { mutex_.unlock(); }

 private:
  std::mutex mutex_;
};

// Its holder may take it again, and gives it back as often. Like Mutex, usable before `main`.
class CAPABILITY("mutex") RecursiveMutex {
 public:
  constexpr RecursiveMutex() { AnnounceNewLock(&mutex_); }
  void Lock() ACQUIRE() { mutex_.lock(); }
  void Unlock() RELEASE() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
};

// Holds `mutex` from here to the end of the scope. Any class with Lock and Unlock will do.
template <typename M>
class SCOPED_CAPABILITY Lock {
 public:
  explicit Lock(M& mutex) ACQUIRE(mutex) : mutex_(mutex) { mutex_.Lock(); }
  ~Lock() RELEASE() { mutex_.Unlock(); }
  Lock(const Lock&) = delete;
  Lock& operator=(const Lock&) = delete;

 private:
  M& mutex_;
};

// Gives a held `mutex` back from here to the end of the scope, for a wait. What it guards may have
// changed afterwards.
template <typename M>
class SCOPED_CAPABILITY Unlock {
 public:
  explicit Unlock(M& mutex) RELEASE(mutex) : mutex_(mutex) { mutex_.Unlock(); }
  ~Unlock() RELEASE() NO_THREAD_SAFETY_ANALYSIS { mutex_.Lock(); }  // the check's idiom for this
  Unlock(const Unlock&) = delete;
  Unlock& operator=(const Unlock&) = delete;

 private:
  M& mutex_;
};

}  // namespace base
