// The POSIX thread library under the system's names: kroPthreadJoin is pthread_join. New code of
// ours doesn't use these functions but platform::Thread (platform/named_thread.h), base::Mutex and
// platform::Condition.
//
// They differ from POSIX in three ways. They return the results that error.h describes. The
// time-outs of mutexes, condition variables and read-write locks are given in microseconds from
// now. And the functions that create something take a name for it; only threads keep it.
//
// A function that differs from its POSIX original in nothing but its result is declared with
// kMapped. The others are declared like any function. A function that fails to create an object
// doesn't change the caller's variable.
#pragma once

#include <pthread.h>
#include <sched.h>

#include <cstddef>
#include <cstdint>

#include "platform/thread.h"
#include "system/kernel/error.h"

namespace kernel {

// Calls a function of the thread library and translates its result. Use kMapped.
template <auto kFunction>
struct ThreadCall;

template <typename... Arguments, bool kNoexcept, int (*kFunction)(Arguments...) noexcept(kNoexcept)>
struct ThreadCall<kFunction> {
  static int32_t Call(Arguments... arguments) {
    return kroKernelError(platform::ThreadResult(kFunction(arguments...)));
  }
};

// kMapped<pthread_join> takes the arguments of pthread_join, calls it, and returns its result as
// error.h describes.
template <auto kFunction>
constexpr auto kMapped = ThreadCall<kFunction>::Call;

}  // namespace kernel

// Threads.

// Starts a thread. `name` may be null. Linux shows only its first 15 characters.
int32_t kroPthreadCreate(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                         void* argument, const char* name);
inline constexpr auto kroPthreadDetach = kernel::kMapped<pthread_detach>;
inline constexpr auto kroPthreadJoin = kernel::kMapped<pthread_join>;
inline constexpr auto kroPthreadTimedjoin = kernel::kMapped<pthread_timedjoin_np>;
[[noreturn]] void kroPthreadExit(void* value);
pthread_t kroPthreadSelf();
// Returns 0x80020001 if both are the same thread, otherwise 0. (pthread_equal returns 1 and 0, and
// the 1 is translated like an error number.)
inline constexpr auto kroPthreadEqual = kernel::kMapped<pthread_equal>;
inline constexpr auto kroPthreadCancel = kernel::kMapped<pthread_cancel>;
inline constexpr auto kroPthreadSetcancelstate = kernel::kMapped<pthread_setcancelstate>;
inline constexpr auto kroPthreadSetcanceltype = kernel::kMapped<pthread_setcanceltype>;
void kroPthreadTestcancel();
// Returns 0x80020003 if the thread has ended, whether it has been joined or not.
int32_t kroPthreadGetprio(pthread_t thread, int32_t* priority);
// Accepts every priority; Linux uses the nearest that it has. Returns 0x80020003 if the thread has
// ended, whether it has been joined or not.
int32_t kroPthreadSetprio(pthread_t thread, int32_t priority);
inline constexpr auto kroPthreadGetschedparam = kernel::kMapped<pthread_getschedparam>;
// Accepts every priority; Linux uses the nearest that `policy` has.
int32_t kroPthreadSetschedparam(pthread_t thread, int32_t policy, const sched_param* parameters);
int32_t kroPthreadYield();
// Stores in `*mask` on which processors the thread may run: bit 0 stands for the first of them.
// Ignores all processors after the 32nd.
int32_t kroPthreadGetaffinity(pthread_t thread, uint64_t* mask);
// Sets the processors on which the thread may run: bit 0 of `mask` stands for the first of them.
// Ignores all processors after the 32nd.
int32_t kroPthreadSetaffinity(pthread_t thread, uint64_t mask);
int32_t kroPthreadGetthreadid();
// Stores the number of the clock that counts the thread's processor time. kroKernelClockGettime
// (time.h) reads it.
inline constexpr auto kroPthreadGetcpuclockid = kernel::kMapped<pthread_getcpuclockid>;
void kroPthreadSetName(pthread_t thread, const char* name);
// Linux only remembers this number.
inline constexpr auto kroPthreadSetconcurrency = kernel::kMapped<pthread_setconcurrency>;
// Returns the number that kroPthreadSetconcurrency has set, plus 0x80020000 if it isn't 0.
int32_t kroPthreadGetconcurrency();
inline constexpr auto kroPthreadAtfork = kernel::kMapped<pthread_atfork>;
inline constexpr auto kroPthreadOnce = kernel::kMapped<pthread_once>;

// Thread attributes.

inline constexpr auto kroPthreadAttrInit = kernel::kMapped<pthread_attr_init>;
inline constexpr auto kroPthreadAttrDestroy = kernel::kMapped<pthread_attr_destroy>;
// Stores the attributes of a running thread. They hold memory until kroPthreadAttrDestroy is called
// for them.
inline constexpr auto kroPthreadAttrGet = kernel::kMapped<pthread_getattr_np>;
inline constexpr auto kroPthreadAttrSetstack = kernel::kMapped<pthread_attr_setstack>;
inline constexpr auto kroPthreadAttrGetstack = kernel::kMapped<pthread_attr_getstack>;
// Accepts every size, but raises it to at least 1 MiB.
int32_t kroPthreadAttrSetstacksize(pthread_attr_t* attributes, size_t size);
inline constexpr auto kroPthreadAttrGetstacksize = kernel::kMapped<pthread_attr_getstacksize>;
inline constexpr auto kroPthreadAttrSetguardsize = kernel::kMapped<pthread_attr_setguardsize>;
inline constexpr auto kroPthreadAttrGetguardsize = kernel::kMapped<pthread_attr_getguardsize>;
inline constexpr auto kroPthreadAttrSetdetachstate = kernel::kMapped<pthread_attr_setdetachstate>;
inline constexpr auto kroPthreadAttrGetdetachstate = kernel::kMapped<pthread_attr_getdetachstate>;
inline constexpr auto kroPthreadAttrSetinheritsched = kernel::kMapped<pthread_attr_setinheritsched>;
inline constexpr auto kroPthreadAttrGetinheritsched = kernel::kMapped<pthread_attr_getinheritsched>;
inline constexpr auto kroPthreadAttrSetschedpolicy = kernel::kMapped<pthread_attr_setschedpolicy>;
inline constexpr auto kroPthreadAttrGetschedpolicy = kernel::kMapped<pthread_attr_getschedpolicy>;
// Accepts every priority; Linux uses the nearest that it has.
int32_t kroPthreadAttrSetschedparam(pthread_attr_t* attributes, const sched_param* parameters);
inline constexpr auto kroPthreadAttrGetschedparam = kernel::kMapped<pthread_attr_getschedparam>;
inline constexpr auto kroPthreadAttrSetscope = kernel::kMapped<pthread_attr_setscope>;
inline constexpr auto kroPthreadAttrGetscope = kernel::kMapped<pthread_attr_getscope>;
int32_t kroPthreadAttrSetaffinity(pthread_attr_t* attributes, uint64_t mask);
int32_t kroPthreadAttrGetaffinity(const pthread_attr_t* attributes, uint64_t* mask);

// Thread-specific data.

inline constexpr auto kroPthreadKeyCreate = kernel::kMapped<pthread_key_create>;
inline constexpr auto kroPthreadKeyDelete = kernel::kMapped<pthread_key_delete>;
inline constexpr auto kroPthreadSetspecific = kernel::kMapped<pthread_setspecific>;
void* kroPthreadGetspecific(pthread_key_t key);

// Mutexes. A mutex that is made without attributes checks for errors: if its owner locks it again,
// or if another thread unlocks it, the call fails.

int32_t kroPthreadMutexattrInit(pthread_mutexattr_t* attributes);
inline constexpr auto kroPthreadMutexattrDestroy = kernel::kMapped<pthread_mutexattr_destroy>;
// `type` is a platform::MutexType.
int32_t kroPthreadMutexattrSettype(pthread_mutexattr_t* attributes, int32_t type);
// `*type` becomes a platform::MutexType.
int32_t kroPthreadMutexattrGettype(const pthread_mutexattr_t* attributes, int32_t* type);
inline constexpr auto kroPthreadMutexattrSetpshared = kernel::kMapped<pthread_mutexattr_setpshared>;
inline constexpr auto kroPthreadMutexattrGetpshared = kernel::kMapped<pthread_mutexattr_getpshared>;
inline constexpr auto kroPthreadMutexattrSetprotocol =
    kernel::kMapped<pthread_mutexattr_setprotocol>;
inline constexpr auto kroPthreadMutexattrGetprotocol =
    kernel::kMapped<pthread_mutexattr_getprotocol>;
// Accepts every priority; Linux uses the nearest that it has.
int32_t kroPthreadMutexattrSetprioceiling(pthread_mutexattr_t* attributes, int32_t priority);
inline constexpr auto kroPthreadMutexattrGetprioceiling =
    kernel::kMapped<pthread_mutexattr_getprioceiling>;
int32_t kroPthreadMutexInit(pthread_mutex_t* mutex, const pthread_mutexattr_t* attributes,
                            const char* name);
inline constexpr auto kroPthreadMutexDestroy = kernel::kMapped<pthread_mutex_destroy>;
inline constexpr auto kroPthreadMutexLock = kernel::kMapped<pthread_mutex_lock>;
inline constexpr auto kroPthreadMutexTrylock = kernel::kMapped<pthread_mutex_trylock>;
int32_t kroPthreadMutexTimedlock(pthread_mutex_t* mutex, uint32_t timeout_us);
inline constexpr auto kroPthreadMutexUnlock = kernel::kMapped<pthread_mutex_unlock>;
// Accepts every priority; Linux uses the nearest that it has. `old_priority` may be null.
int32_t kroPthreadMutexSetprioceiling(pthread_mutex_t* mutex, int32_t priority,
                                      int32_t* old_priority);
inline constexpr auto kroPthreadMutexGetprioceiling = kernel::kMapped<pthread_mutex_getprioceiling>;

// Condition variables.

inline constexpr auto kroPthreadCondattrInit = kernel::kMapped<pthread_condattr_init>;
inline constexpr auto kroPthreadCondattrDestroy = kernel::kMapped<pthread_condattr_destroy>;
inline constexpr auto kroPthreadCondattrSetpshared = kernel::kMapped<pthread_condattr_setpshared>;
inline constexpr auto kroPthreadCondattrGetpshared = kernel::kMapped<pthread_condattr_getpshared>;
// `clock_id` is platform::kRealTimeClock or platform::kMonotonicClock. kroPthreadCondTimedwait
// doesn't depend on it.
int32_t kroPthreadCondattrSetclock(pthread_condattr_t* attributes, int32_t clock_id);
int32_t kroPthreadCondattrGetclock(const pthread_condattr_t* attributes, int32_t* clock_id);
int32_t kroPthreadCondInit(pthread_cond_t* condition, const pthread_condattr_t* attributes,
                           const char* name);
inline constexpr auto kroPthreadCondDestroy = kernel::kMapped<pthread_cond_destroy>;
inline constexpr auto kroPthreadCondSignal = kernel::kMapped<pthread_cond_signal>;
inline constexpr auto kroPthreadCondBroadcast = kernel::kMapped<pthread_cond_broadcast>;
inline constexpr auto kroPthreadCondWait = kernel::kMapped<pthread_cond_wait>;
int32_t kroPthreadCondTimedwait(pthread_cond_t* condition, pthread_mutex_t* mutex,
                                uint32_t timeout_us);

// Read-write locks.

inline constexpr auto kroPthreadRwlockattrInit = kernel::kMapped<pthread_rwlockattr_init>;
inline constexpr auto kroPthreadRwlockattrDestroy = kernel::kMapped<pthread_rwlockattr_destroy>;
inline constexpr auto kroPthreadRwlockattrSetpshared =
    kernel::kMapped<pthread_rwlockattr_setpshared>;
inline constexpr auto kroPthreadRwlockattrGetpshared =
    kernel::kMapped<pthread_rwlockattr_getpshared>;
int32_t kroPthreadRwlockInit(pthread_rwlock_t* lock, const pthread_rwlockattr_t* attributes,
                             const char* name);
inline constexpr auto kroPthreadRwlockDestroy = kernel::kMapped<pthread_rwlock_destroy>;
inline constexpr auto kroPthreadRwlockRdlock = kernel::kMapped<pthread_rwlock_rdlock>;
inline constexpr auto kroPthreadRwlockWrlock = kernel::kMapped<pthread_rwlock_wrlock>;
inline constexpr auto kroPthreadRwlockTryrdlock = kernel::kMapped<pthread_rwlock_tryrdlock>;
inline constexpr auto kroPthreadRwlockTrywrlock = kernel::kMapped<pthread_rwlock_trywrlock>;
int32_t kroPthreadRwlockTimedrdlock(pthread_rwlock_t* lock, uint32_t timeout_us);
int32_t kroPthreadRwlockTimedwrlock(pthread_rwlock_t* lock, uint32_t timeout_us);
inline constexpr auto kroPthreadRwlockUnlock = kernel::kMapped<pthread_rwlock_unlock>;

// Barriers.

inline constexpr auto kroPthreadBarrierattrInit = kernel::kMapped<pthread_barrierattr_init>;
inline constexpr auto kroPthreadBarrierattrDestroy = kernel::kMapped<pthread_barrierattr_destroy>;
inline constexpr auto kroPthreadBarrierattrSetpshared =
    kernel::kMapped<pthread_barrierattr_setpshared>;
inline constexpr auto kroPthreadBarrierattrGetpshared =
    kernel::kMapped<pthread_barrierattr_getpshared>;
int32_t kroPthreadBarrierInit(pthread_barrier_t* barrier, const pthread_barrierattr_t* attributes,
                              uint32_t count, const char* name);
inline constexpr auto kroPthreadBarrierDestroy = kernel::kMapped<pthread_barrier_destroy>;
// Waits until all threads of the barrier have called this. Returns -1 in one of them and 0 in the
// others.
int32_t kroPthreadBarrierWait(pthread_barrier_t* barrier);
