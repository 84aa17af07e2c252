// The flat face of atomics, mutexes, conditions and threads. Results are the kernel layer's
// (system/kernel/error.h) unless a function says otherwise. Names are kept for threads only.
#pragma once

#include <pthread.h>

#include <atomic>
#include <cstdint>

#include "platform/wait.h"
#include "system/kernel/threads.h"
#include "yn/ynext/yn_error.h"

// Each returns what the word held before.
inline int32_t kroYnAtomicInc32(int32_t* word) { return std::atomic_ref(*word)++; }
inline int32_t kroYnAtomicDec32(int32_t* word) { return std::atomic_ref(*word)--; }
inline int32_t kroYnAtomicCas32(int32_t* word, int32_t expected, int32_t desired) {
  std::atomic_ref(*word).compare_exchange_strong(expected, desired);
  return expected;
}

using KroYnMutex = pthread_mutex_t;
constexpr uint32_t KRO_YN_MUTEX_ATTR_RECURSIVE = 1;

int32_t kroYnMutexInit(KroYnMutex* mutex, const char* name, uint32_t attributes);
inline constexpr auto kroYnMutexDestroy = kroPthreadMutexDestroy;
inline constexpr auto kroYnMutexLock = kroPthreadMutexLock;
inline constexpr auto kroYnMutexTryLock = kroPthreadMutexTrylock;
inline constexpr auto kroYnMutexUnlock = kroPthreadMutexUnlock;

using KroYnLwMutex = KroYnMutex;
inline constexpr auto kroYnLwMutexInit = kroYnMutexInit;
inline constexpr auto kroYnLwMutexDestroy = kroYnMutexDestroy;
inline constexpr auto kroYnLwMutexLock = kroYnMutexLock;
inline constexpr auto kroYnLwMutexTryLock = kroYnMutexTryLock;
inline constexpr auto kroYnLwMutexUnlock = kroYnMutexUnlock;

// A condition is ready when it is constructed, and holds nothing that would have to be given back.
using KroYnCond = platform::Condition;

inline int32_t kroYnCondInit(KroYnCond*, const char*, uint32_t) { return 0; }
inline int32_t kroYnCondDestroy(KroYnCond*) { return 0; }
int32_t kroYnCondWait(KroYnCond* condition, KroYnMutex* mutex);
// KRO_YN_ARCH_ERROR_TIMED_OUT when the time has run out.
int32_t kroYnCondTimedwait(KroYnCond* condition, KroYnMutex* mutex, uint32_t timeout_us);
int32_t kroYnCondSignal(KroYnCond* condition);
int32_t kroYnCondSignalAll(KroYnCond* condition);

using KroYnThread = pthread_t;

// A priority or an affinity of 0 is the default.
int32_t kroYnCreateThread(KroYnThread* thread, void* (*entry)(void*), void* argument,
                          int32_t priority, uint32_t stack_size, uint64_t affinity,
                          const char* name);
inline constexpr auto kroYnJoinThread = kroPthreadJoin;
int32_t kroYnThreadGetId(int32_t* id);

namespace kro::yn {

// When a time-out of this library that begins now runs out: 0 means never.
platform::Deadline DeadlineOf(uint32_t timeout_us);

}  // namespace kro::yn
