/*
 * Wraps pthread mutexes. Lock and Unlock pass the pthread result through platform::ThreadResult,
 * while TryLock turns every failure into 1. The two classes differ only in the attributes that
 * their mutex is made with.
 */
#include "common_lib/qam/thread/mutex.h"

#include "platform/thread.h"

namespace qam::thread {

Mutex::Mutex(const char*, int32_t) { platform::InitMutex(&mutex_, nullptr); }
Mutex::~Mutex() { pthread_mutex_destroy(&mutex_); }
int32_t Mutex::Lock() { return platform::ThreadResult(pthread_mutex_lock(&mutex_)); }
int32_t Mutex::Unlock() { return platform::ThreadResult(pthread_mutex_unlock(&mutex_)); }
int32_t Mutex::TryLock() { return pthread_mutex_trylock(&mutex_) == 0 ? 0 : 1; }

RMutex::RMutex(const char*, int32_t) {
  pthread_mutexattr_t attributes;
  platform::InitMutexAttributes(&attributes);
  platform::SetMutexType(&attributes, platform::kRecursiveMutex);
  platform::InitMutex(&mutex_, &attributes);
  // The attributes are read only while the mutex is made, so they can go now.
  pthread_mutexattr_destroy(&attributes);
}
RMutex::~RMutex() { pthread_mutex_destroy(&mutex_); }
int32_t RMutex::Lock() { return platform::ThreadResult(pthread_mutex_lock(&mutex_)); }
int32_t RMutex::Unlock() { return platform::ThreadResult(pthread_mutex_unlock(&mutex_)); }
int32_t RMutex::TryLock() { return pthread_mutex_trylock(&mutex_) == 0 ? 0 : 1; }

}  // namespace qam::thread
