// The coprocessor's thread library, as far as it differs from Linux's. Code calls everything else
// in pthread.h directly. Services don't need this header: they wait with wait.h and start threads
// with named_thread.h. The system's own thread and mutex calls are built on it, for example those
// of system/kernel/threads.h.
//
// Results are 0 or a positive error number (errors.h). Time-outs follow real time, even if somebody
// sets the time of day or a test lets time pass.
#pragma once

#include <pthread.h>

#include <chrono>
#include <cstddef>
#include <cstdint>

#include "platform/errors.h"

namespace platform {

// Turns the result of a pthread call into the coprocessor's error number.
inline int32_t ThreadResult(int linux_error) {
  return linux_error == 0 ? 0 : ErrorFromLinux(linux_error);
}

// The coprocessor's mutex types. Linux has 1 and 2 the other way round.
enum MutexType : int32_t { kErrorCheckMutex = 1, kRecursiveMutex = 2, kNormalMutex = 3 };

// Initialises attributes for a mutex of type kErrorCheckMutex.
int32_t InitMutexAttributes(pthread_mutexattr_t* attributes);
// Sets the type in the attributes to a MutexType. Returns kInvalid for any other number.
int32_t SetMutexType(pthread_mutexattr_t* attributes, int32_t type);
// Reads the MutexType in the attributes.
int32_t GetMutexType(const pthread_mutexattr_t* attributes, int32_t* type);
// Initialises a mutex. If `attributes` is null, its type is kErrorCheckMutex: its owner gets
// kDeadlock for locking it again, and any other thread gets kNotPermitted for unlocking it.
int32_t InitMutex(pthread_mutex_t* mutex, const pthread_mutexattr_t* attributes);

// Sets the clock in a condition variable's attributes: kRealTimeClock or kMonotonicClock (clock.h).
// Returns kInvalid for any other number. TimedWait doesn't depend on that clock.
int32_t SetConditionClock(pthread_condattr_t* attributes, int32_t clock_id);
// Reads the clock in a condition variable's attributes.
int32_t GetConditionClock(const pthread_condattr_t* attributes, int32_t* clock_id);

// Locks the mutex, or returns kTimedOut if it isn't free within that time.
int32_t TimedLock(pthread_mutex_t* mutex, std::chrono::microseconds timeout);
// Waits for the condition, or returns kTimedOut if nobody signals it within that time.
int32_t TimedWait(pthread_cond_t* condition, pthread_mutex_t* mutex,
                  std::chrono::microseconds timeout);
// Takes the lock to read, or returns kTimedOut if that isn't possible within that time.
int32_t TimedReadLock(pthread_rwlock_t* lock, std::chrono::microseconds timeout);
// Takes the lock to write, or returns kTimedOut if that isn't possible within that time.
int32_t TimedWriteLock(pthread_rwlock_t* lock, std::chrono::microseconds timeout);

// Sets the stack size in a thread's attributes, but to no less than 1 MiB: the C library alone
// needs more than the coprocessor's threads ask for.
int32_t SetStackSize(pthread_attr_t* attributes, size_t size);

// Returns how many bytes are left on the calling thread's stack. The first call of each thread
// takes longer than the others.
size_t StackLeft();

// Returns the priority nearest to `priority` that Linux allows under a scheduling policy. For
// ordinary threads it allows only 0.
int NearestPriority(int policy, int32_t priority);
// Sets the priority in a thread's attributes to the nearest one that Linux allows.
int32_t SetPriority(pthread_attr_t* attributes, int32_t priority);

// Starts a thread. `attributes` and `name` may be null. `*thread` and the name are set before
// `entry` is called. Most services start their threads only once, so if Linux lacks memory or room
// for another thread, this tries again for 40 ms. If the call fails, `*thread` stays as it was.
int32_t CreateThread(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                     void* argument, const char* name = nullptr);

// Reads the priority of the calling thread or of one that CreateThread has started. Returns
// kNoProcess if that thread has ended.
int32_t GetThreadPriority(pthread_t thread, int32_t* priority);
// Sets the priority of the calling thread or of one that CreateThread has started to the nearest
// that Linux allows. Returns kNoProcess if that thread has ended.
int32_t SetThreadPriority(pthread_t thread, int32_t priority);
// Names the calling thread or one that CreateThread has started. Linux shows the first 15
// characters. Returns kNoProcess if that thread has ended.
int32_t SetThreadName(pthread_t thread, const char* name);

}  // namespace platform
