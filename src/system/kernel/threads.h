// The thread library in the kernel layer's manner: named objects, relative time-outs in
// microseconds, results as in error.h.
//
// Each function is the POSIX one of the same name unless a comment says otherwise. Mutex types are
// the coprocessor's (platform/thread.h); a mutex without attributes is error-checking. Names of
// synchronisation objects are accepted and not kept. A creation that fails leaves the object as it
// was. Functions that answer yes or no go through the same error mapping: "yes" reads 0x80020001.
#pragma once

#include <pthread.h>
#include <sched.h>

#include <cstddef>
#include <cstdint>

#include "platform/thread.h"
#include "system/kernel/error.h"

// Threads.

// Also names the thread: the first 19 characters count.
int32_t kroPthreadCreate(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                         void* argument, const char* name);
int32_t kroPthreadDetach(pthread_t thread);
int32_t kroPthreadJoin(pthread_t thread, void** value);
[[noreturn]] void kroPthreadExit(void* value);
pthread_t kroPthreadSelf();
int32_t kroPthreadEqual(pthread_t a, pthread_t b);
int32_t kroPthreadCancel(pthread_t thread);
int32_t kroPthreadSetcancelstate(int32_t state, int32_t* old_state);
int32_t kroPthreadSetcanceltype(int32_t type, int32_t* old_type);
void kroPthreadTestcancel();
int32_t kroPthreadGetprio(pthread_t thread, int32_t* priority);
int32_t kroPthreadSetprio(pthread_t thread, int32_t priority);
int32_t kroPthreadGetschedparam(pthread_t thread, int32_t* policy, sched_param* parameters);
int32_t kroPthreadSetschedparam(pthread_t thread, int32_t policy, const sched_param* parameters);
int32_t kroPthreadYield();
// The processors that the thread may run on, one a bit; only the low 32 bits count.
int32_t kroPthreadGetaffinity(pthread_t thread, uint64_t* mask);
int32_t kroPthreadSetaffinity(pthread_t thread, uint64_t mask);
int32_t kroPthreadGetthreadid();
void kroPthreadSetName(pthread_t thread, const char* name);
int32_t kroPthreadOnce(pthread_once_t* once, void (*function)());

// Thread attributes. Every stack size and priority is accepted.
int32_t kroPthreadAttrInit(pthread_attr_t* attributes);
int32_t kroPthreadAttrDestroy(pthread_attr_t* attributes);
int32_t kroPthreadAttrSetstacksize(pthread_attr_t* attributes, size_t size);
int32_t kroPthreadAttrGetstacksize(const pthread_attr_t* attributes, size_t* size);
int32_t kroPthreadAttrSetdetachstate(pthread_attr_t* attributes, int32_t state);
int32_t kroPthreadAttrGetdetachstate(const pthread_attr_t* attributes, int32_t* state);
int32_t kroPthreadAttrSetinheritsched(pthread_attr_t* attributes, int32_t inherit);
int32_t kroPthreadAttrSetschedpolicy(pthread_attr_t* attributes, int32_t policy);
int32_t kroPthreadAttrSetschedparam(pthread_attr_t* attributes, const sched_param* parameters);
int32_t kroPthreadAttrGetschedparam(const pthread_attr_t* attributes, sched_param* parameters);
int32_t kroPthreadAttrSetaffinity(pthread_attr_t* attributes, uint64_t mask);
int32_t kroPthreadAttrGetaffinity(const pthread_attr_t* attributes, uint64_t* mask);

// Thread-specific data.
int32_t kroPthreadKeyCreate(pthread_key_t* key, void (*destructor)(void*));
int32_t kroPthreadKeyDelete(pthread_key_t key);
void* kroPthreadGetspecific(pthread_key_t key);
int32_t kroPthreadSetspecific(pthread_key_t key, const void* value);

// Mutexes.
int32_t kroPthreadMutexattrInit(pthread_mutexattr_t* attributes);
int32_t kroPthreadMutexattrDestroy(pthread_mutexattr_t* attributes);
int32_t kroPthreadMutexattrSettype(pthread_mutexattr_t* attributes, int32_t type);
int32_t kroPthreadMutexattrGettype(const pthread_mutexattr_t* attributes, int32_t* type);
int32_t kroPthreadMutexInit(pthread_mutex_t* mutex, const pthread_mutexattr_t* attributes,
                            const char* name);
int32_t kroPthreadMutexDestroy(pthread_mutex_t* mutex);
int32_t kroPthreadMutexLock(pthread_mutex_t* mutex);
int32_t kroPthreadMutexTrylock(pthread_mutex_t* mutex);
int32_t kroPthreadMutexTimedlock(pthread_mutex_t* mutex, uint32_t timeout_us);
int32_t kroPthreadMutexUnlock(pthread_mutex_t* mutex);

// Condition variables.
int32_t kroPthreadCondattrInit(pthread_condattr_t* attributes);
int32_t kroPthreadCondattrDestroy(pthread_condattr_t* attributes);
int32_t kroPthreadCondInit(pthread_cond_t* condition, const pthread_condattr_t* attributes,
                           const char* name);
int32_t kroPthreadCondDestroy(pthread_cond_t* condition);
int32_t kroPthreadCondSignal(pthread_cond_t* condition);
int32_t kroPthreadCondBroadcast(pthread_cond_t* condition);
int32_t kroPthreadCondWait(pthread_cond_t* condition, pthread_mutex_t* mutex);
int32_t kroPthreadCondTimedwait(pthread_cond_t* condition, pthread_mutex_t* mutex,
                                uint32_t timeout_us);

// Read-write locks.
int32_t kroPthreadRwlockInit(pthread_rwlock_t* lock, const pthread_rwlockattr_t* attributes,
                             const char* name);
int32_t kroPthreadRwlockDestroy(pthread_rwlock_t* lock);
int32_t kroPthreadRwlockRdlock(pthread_rwlock_t* lock);
int32_t kroPthreadRwlockWrlock(pthread_rwlock_t* lock);
int32_t kroPthreadRwlockTryrdlock(pthread_rwlock_t* lock);
int32_t kroPthreadRwlockTrywrlock(pthread_rwlock_t* lock);
int32_t kroPthreadRwlockTimedrdlock(pthread_rwlock_t* lock, uint32_t timeout_us);
int32_t kroPthreadRwlockTimedwrlock(pthread_rwlock_t* lock, uint32_t timeout_us);
int32_t kroPthreadRwlockUnlock(pthread_rwlock_t* lock);

// Barriers.
int32_t kroPthreadBarrierInit(pthread_barrier_t* barrier, const pthread_barrierattr_t* attributes,
                              uint32_t count, const char* name);
int32_t kroPthreadBarrierDestroy(pthread_barrier_t* barrier);
// 0, and -1 for one of the threads.
int32_t kroPthreadBarrierWait(pthread_barrier_t* barrier);
