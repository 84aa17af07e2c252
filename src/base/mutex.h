// The locks of this process, and the objects that hold or release a lock until the end of a scope.
#pragma once

#include <mutex>
#include <type_traits>

#include "base/thread_annotations.h"

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

namespace base {

// The constructor of every lock calls this. The thread sanitizer knows a lock by its address, and
// doesn't notice when our heaps free memory. Without this call, it would mistake a new lock for an
// earlier one at the same address, and complain that the order of locks has changed.
constexpr void AnnounceNewLock([[maybe_unused]] void* lock) {
#ifdef __SANITIZE_THREAD__
  if (!std::is_constant_evaluated()) __tsan_mutex_destroy(lock, 0);
#endif
}

// An ordinary lock. A static one is usable before `main`, since it is initialised at compile time.
class CAPABILITY("mutex") Mutex {
 public:
  constexpr Mutex() { AnnounceNewLock(&mutex_); }
  void Lock() ACQUIRE() { mutex_.lock(); }
  void Unlock() RELEASE() { mutex_.unlock(); }

  // Does what Lock does. std::condition_variable_any calls it by this name after a wait.
  void lock() ACQUIRE() { mutex_.lock(); }
  // Does what Unlock does. std::condition_variable_any calls it by this name before a wait.
  void unlock() RELEASE() { mutex_.unlock(); }

 private:
  std::mutex mutex_;
};

// A lock that its holder may take again. It is free when it has been unlocked as often as it was
// locked. A static one is usable before `main`.
class CAPABILITY("mutex") RecursiveMutex {
 public:
  constexpr RecursiveMutex() { AnnounceNewLock(&mutex_); }
  void Lock() ACQUIRE() { mutex_.lock(); }
  void Unlock() RELEASE() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
};

// Holds `mutex` from here to the end of the scope. `M` is any class that has Lock and Unlock.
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

// Releases `mutex`, which the caller holds, from here to the end of the scope. Threads do this
// while they wait for something. Afterwards, anything that the mutex guards may have changed.
template <typename M>
class SCOPED_CAPABILITY Unlock {
 public:
  explicit Unlock(M& mutex) RELEASE(mutex) : mutex_(mutex) { mutex_.Unlock(); }
  // For clang, RELEASE undoes here what the constructor did: the caller holds the mutex again.
  ~Unlock() RELEASE() NO_THREAD_SAFETY_ANALYSIS { mutex_.Lock(); }
  Unlock(const Unlock&) = delete;
  Unlock& operator=(const Unlock&) = delete;

 private:
  M& mutex_;
};

}  // namespace base
