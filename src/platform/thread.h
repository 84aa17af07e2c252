// The coprocessor's thread library where Linux's differs; what is the same is called directly.
//
// Results are 0 or the coprocessor's error number, positive, as the thread library gives them.
// Every time-out counts on the host's monotonic clock: neither the time of day nor moved time
// stretches or ends it. Services wait through wait.h, and start threads through named_thread.h.
#pragma once

#include <pthread.h>

#include <chrono>
#include <cstddef>
#include <cstdint>

#include "platform/errors.h"

namespace platform {

// The result of a thread-library call, with the coprocessor's error number.
inline int32_t ThreadResult(int linux_error) {
  return linux_error == 0 ? 0 : ErrorFromLinux(linux_error);
}

// Mutex types by the coprocessor's numbers. Linux has 1 and 2 the other way round.
enum MutexType : int32_t { kErrorCheckMutex = 1, kRecursiveMutex = 2, kNormalMutex = 3 };

// Attributes begin as error-checking, and so does a mutex without attributes: a second lock by its
// owner gives kDeadlock, an unlock by anyone else kNotPermitted.
int32_t InitMutexAttributes(pthread_mutexattr_t* attributes);
int32_t SetMutexType(pthread_mutexattr_t* attributes, int32_t type);
int32_t GetMutexType(const pthread_mutexattr_t* attributes, int32_t* type);
int32_t InitMutex(pthread_mutex_t* mutex, const pthread_mutexattr_t* attributes);

// Time-outs; kTimedOut when the time has run out.
int32_t TimedLock(pthread_mutex_t* mutex, std::chrono::microseconds timeout);
int32_t TimedWait(pthread_cond_t* condition, pthread_mutex_t* mutex,
                  std::chrono::microseconds timeout);
int32_t TimedReadLock(pthread_rwlock_t* lock, std::chrono::microseconds timeout);
int32_t TimedWriteLock(pthread_rwlock_t* lock, std::chrono::microseconds timeout);

// Every stack size is accepted and raised to at least 1 MiB, since the C library alone needs more
// than the coprocessor's threads ask for.
int32_t SetStackSize(pthread_attr_t* attributes, size_t size);

// The bytes of the calling thread's stack below the caller's frame. Cheap from the second call on.
size_t StackLeft();

// Every priority is accepted. Linux has a range of them for each scheduling policy, for ordinary
// threads only 0, and the nearest in it counts.
int NearestPriority(int policy, int32_t priority);
int32_t SetPriority(pthread_attr_t* attributes, int32_t priority);

// Starts a thread. `attributes` and `name` may be null. `*thread` and the name are set before
// `entry` is called. A failure leaves `*thread` as it was.
int32_t CreateThread(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                     void* argument, const char* name = nullptr);

// These take the calling thread or one that CreateThread made. They may come too late: for a thread
// that has ended, joined or not, the answer is kNoProcess.
int32_t GetThreadPriority(pthread_t thread, int32_t* priority);
int32_t SetThreadPriority(pthread_t thread, int32_t priority);
// The host shows the first 15 characters.
int32_t SetThreadName(pthread_t thread, const char* name);

}  // namespace platform
