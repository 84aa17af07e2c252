// Atomic numbers, mutexes, conditions and threads as plain functions. Unless a function's comment
// says otherwise, its result codes are those of system/kernel/error.h. Names are used only for
// threads.
#pragma once

#include <pthread.h>

#include <atomic>
#include <cstdint>

#include "platform/wait.h"
#include "system/kernel/threads.h"
#include "yn/ynext/yn_error.h"

// Adds 1 to `word` and returns what it held before.
inline int32_t kroYnAtomicInc32(int32_t* word) { return std::atomic_ref(*word)++; }
// Subtracts 1 from `word` and returns what it held before.
inline int32_t kroYnAtomicDec32(int32_t* word) { return std::atomic_ref(*word)--; }
// Sets `word` to `desired` if it holds `expected`. Returns what it held before.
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

// A "lightweight" mutex is no different here.
using KroYnLwMutex = KroYnMutex;
inline constexpr auto kroYnLwMutexInit = kroYnMutexInit;
inline constexpr auto kroYnLwMutexDestroy = kroYnMutexDestroy;
inline constexpr auto kroYnLwMutexLock = kroYnMutexLock;
inline constexpr auto kroYnLwMutexTryLock = kroYnMutexTryLock;
inline constexpr auto kroYnLwMutexUnlock = kroYnMutexUnlock;

// A condition needs no preparation and owns nothing, so kroYnCondInit and kroYnCondDestroy do
// nothing.
using KroYnCond = platform::Condition;

inline int32_t kroYnCondInit(KroYnCond*, const char*, uint32_t) { return 0; }
inline int32_t kroYnCondDestroy(KroYnCond*) { return 0; }
int32_t kroYnCondWait(KroYnCond* condition, KroYnMutex* mutex);
// Waits for at most `timeout_us` microseconds; 0 means without limit. Returns
// KRO_YN_ARCH_ERROR_TIMED_OUT if the time runs out.
int32_t kroYnCondTimedwait(KroYnCond* condition, KroYnMutex* mutex, uint32_t timeout_us);
int32_t kroYnCondSignal(KroYnCond* condition);
int32_t kroYnCondSignalAll(KroYnCond* condition);

using KroYnThread = pthread_t;

// Starts a thread that runs `entry(argument)`. A `priority` or `affinity` of 0 stands for the
// default.
int32_t kroYnCreateThread(KroYnThread* thread, void* (*entry)(void*), void* argument,
                          int32_t priority, uint32_t stack_size, uint64_t affinity,
                          const char* name);
inline constexpr auto kroYnJoinThread = kroPthreadJoin;
int32_t kroYnThreadGetId(int32_t* id);

namespace kro::yn {

// Returns the end of a time limit that begins now. If the limit is 0, it never ends, as everywhere
// in this library.
platform::Deadline DeadlineOf(uint32_t timeout_us);

}  // namespace kro::yn
