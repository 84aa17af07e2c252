#include "platform/thread.h"

#include <sched.h>
#include <time.h>

#include <algorithm>
#include <memory>
#include <new>
#include <set>
#include <utility>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/try_again.h"

namespace platform {
namespace {

// A stack costs only the memory that is used. The thread sanitizer takes three quarters of it.
constexpr size_t kSmallestStack = 1024 * 1024;

struct MutexTypePair {
  int32_t type;
  int linux_type;
};

constexpr MutexTypePair kMutexTypes[] = {{kErrorCheckMutex, PTHREAD_MUTEX_ERRORCHECK},
                                         {kRecursiveMutex, PTHREAD_MUTEX_RECURSIVE},
                                         {kNormalMutex, PTHREAD_MUTEX_NORMAL}};

timespec DeadlineAfter(std::chrono::microseconds timeout, clockid_t clock) {
  constexpr int64_t kNanoseconds = 1'000'000'000;
  timespec time;
  clock_gettime(clock, &time);
  const int64_t nanoseconds = time.tv_nsec + std::chrono::nanoseconds(timeout).count();
  return {.tv_sec = time.tv_sec + nanoseconds / kNanoseconds,
          .tv_nsec = static_cast<long>(nanoseconds % kNanoseconds)};
}

// The thread sanitizer does not know the calls that lock by a given clock and would report every
// unlock after them. Under it, and only there, these time-outs follow the wall clock.
#ifdef __SANITIZE_THREAD__
constexpr bool kLockByWallClock = true;
#else
constexpr bool kLockByWallClock = false;
#endif

template <typename Lock>
int32_t LockWithin(std::chrono::microseconds timeout, Lock* lock,
                   int (*lock_by_clock)(Lock*, clockid_t, const timespec*),
                   int (*lock_by_wall_clock)(Lock*, const timespec*)) {
  if constexpr (kLockByWallClock) {
    const timespec deadline = DeadlineAfter(timeout, CLOCK_REALTIME);
    return ThreadResult(lock_by_wall_clock(lock, &deadline));
  } else {
    const timespec deadline = DeadlineAfter(timeout, CLOCK_MONOTONIC);
    return ThreadResult(lock_by_clock(lock, CLOCK_MONOTONIC, &deadline));
  }
}

// The threads that CreateThread made and that have not ended. Linux reads the memory that a handle
// points to without checking whether the thread still exists. The calls for other threads therefore
// look here first, and a thread removes itself before its memory is freed.
base::Mutex running_mutex;

std::set<pthread_t>& RunningThreads() REQUIRES(running_mutex) {
  static base::NoDestructor<std::set<pthread_t>> threads;
  return *threads;
}

int NameThread(pthread_t thread, const char* name) {
  char text[16];
  base::CopyTerminated(text, name);
  return pthread_setname_np(thread, text);
}

// Calls `function` if `thread` still exists, and keeps it from ending during the call.
template <typename Function>
int32_t WithThread(pthread_t thread, Function function) {
  base::Lock lock(running_mutex);
  if (thread != pthread_self() && !RunningThreads().contains(thread)) return kNoProcess;
  return ThreadResult(function());
}

struct Work {
  void* (*entry)(void*);
  void* argument;
};

void* RunThread(void* argument) {
  const Work work = *std::unique_ptr<Work>(static_cast<Work*>(argument));
  { base::Lock until_listed(running_mutex); }
  // A destructor does this, because it runs even if pthread_exit or a cancellation ends the thread.
  const struct Leaving {
    ~Leaving() {
      base::Lock lock(running_mutex);
      RunningThreads().erase(pthread_self());
    }
  } leaving;
  return work.entry(work.argument);
}

int32_t TryToCreate(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                    void* argument, const char* name) try {
  auto work = std::make_unique<Work>(Work{entry, argument});
  auto place = std::set<pthread_t>{0}.extract(0);  // nothing may fail once there is a thread
  const pthread_t before = *thread;
  // The thread waits for this lock before it calls `entry`, which may free what `thread` points at.
  base::Lock lock(running_mutex);
  const int error = pthread_create(thread, attributes, RunThread, work.get());
  if (error != 0) {
    *thread = before;
    return ThreadResult(error);
  }
  work.release();
  place.value() = *thread;
  RunningThreads().insert(std::move(place));
  if (name != nullptr) NameThread(*thread, name);
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

}  // namespace

int32_t InitMutexAttributes(pthread_mutexattr_t* attributes) {
  const int error = pthread_mutexattr_init(attributes);
  return error != 0 ? ThreadResult(error) : SetMutexType(attributes, kErrorCheckMutex);
}

int32_t SetMutexType(pthread_mutexattr_t* attributes, int32_t type) {
  for (const MutexTypePair& pair : kMutexTypes) {
    if (pair.type == type) {
      return ThreadResult(pthread_mutexattr_settype(attributes, pair.linux_type));
    }
  }
  return kInvalid;
}

int32_t GetMutexType(const pthread_mutexattr_t* attributes, int32_t* type) {
  int linux_type;
  const int error = pthread_mutexattr_gettype(attributes, &linux_type);
  if (error != 0) return ThreadResult(error);
  for (const MutexTypePair& pair : kMutexTypes) {
    if (pair.linux_type == linux_type) *type = pair.type;
  }
  return 0;
}

int32_t InitMutex(pthread_mutex_t* mutex, const pthread_mutexattr_t* attributes) {
  if (attributes != nullptr) return ThreadResult(pthread_mutex_init(mutex, attributes));
  pthread_mutexattr_t defaults;
  InitMutexAttributes(&defaults);
  const int error = pthread_mutex_init(mutex, &defaults);
  pthread_mutexattr_destroy(&defaults);
  return ThreadResult(error);
}

int32_t SetConditionClock(pthread_condattr_t* attributes, int32_t clock_id) {
  if (clock_id != kRealTimeClock && clock_id != kMonotonicClock) return kInvalid;
  const clockid_t clock = clock_id == kMonotonicClock ? CLOCK_MONOTONIC : CLOCK_REALTIME;
  return ThreadResult(pthread_condattr_setclock(attributes, clock));
}

int32_t GetConditionClock(const pthread_condattr_t* attributes, int32_t* clock_id) {
  clockid_t clock;
  const int error = pthread_condattr_getclock(attributes, &clock);
  if (error == 0) *clock_id = clock == CLOCK_MONOTONIC ? kMonotonicClock : kRealTimeClock;
  return ThreadResult(error);
}

int32_t TimedLock(pthread_mutex_t* mutex, std::chrono::microseconds timeout) {
  return LockWithin(timeout, mutex, pthread_mutex_clocklock, pthread_mutex_timedlock);
}

int32_t TimedWait(pthread_cond_t* condition, pthread_mutex_t* mutex,
                  std::chrono::microseconds timeout) {
  const timespec deadline = DeadlineAfter(timeout, CLOCK_MONOTONIC);
  return ThreadResult(pthread_cond_clockwait(condition, mutex, CLOCK_MONOTONIC, &deadline));
}

int32_t TimedReadLock(pthread_rwlock_t* lock, std::chrono::microseconds timeout) {
  return LockWithin(timeout, lock, pthread_rwlock_clockrdlock, pthread_rwlock_timedrdlock);
}

int32_t TimedWriteLock(pthread_rwlock_t* lock, std::chrono::microseconds timeout) {
  return LockWithin(timeout, lock, pthread_rwlock_clockwrlock, pthread_rwlock_timedwrlock);
}

int32_t SetStackSize(pthread_attr_t* attributes, size_t size) {
  return ThreadResult(pthread_attr_setstacksize(attributes, std::max(size, kSmallestStack)));
}

size_t StackLeft() {
  // For the main thread the C library reads the process's whole memory map.
  thread_local const uintptr_t lowest = [] {
    void* stack = nullptr;
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) == 0) {
      size_t size;
      pthread_attr_getstack(&attributes, &stack, &size);
      pthread_attr_destroy(&attributes);
    }
    return reinterpret_cast<uintptr_t>(stack);
  }();
  // Not the address of a variable: a sanitizer may keep those elsewhere.
  return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) - lowest;
}

int NearestPriority(int policy, int32_t priority) {
  return std::clamp(priority, sched_get_priority_min(policy), sched_get_priority_max(policy));
}

int32_t SetPriority(pthread_attr_t* attributes, int32_t priority) {
  int policy;
  pthread_attr_getschedpolicy(attributes, &policy);
  const sched_param parameters{NearestPriority(policy, priority)};
  return ThreadResult(pthread_attr_setschedparam(attributes, &parameters));
}

int32_t CreateThread(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                     void* argument, const char* name) {
  return TryAgain([=] { return TryToCreate(thread, attributes, entry, argument, name); },
                  [](int32_t result) { return result == kWouldBlock; });
}

int32_t GetThreadPriority(pthread_t thread, int32_t* priority) {
  return WithThread(thread, [&] {
    int policy;
    sched_param parameters;
    const int error = pthread_getschedparam(thread, &policy, &parameters);
    if (error == 0) *priority = parameters.sched_priority;
    return error;
  });
}

int32_t SetThreadPriority(pthread_t thread, int32_t priority) {
  return WithThread(thread, [&] {
    int policy;
    sched_param parameters;
    const int error = pthread_getschedparam(thread, &policy, &parameters);
    if (error != 0) return error;
    return pthread_setschedprio(thread, NearestPriority(policy, priority));
  });
}

int32_t SetThreadName(pthread_t thread, const char* name) {
  return WithThread(thread, [&] { return NameThread(thread, name); });
}

}  // namespace platform
