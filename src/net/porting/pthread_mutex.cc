#include "net/porting/pthread_mutex.h"

#include "platform/thread.h"

int32_t kroNetPthreadMutexInit(pthread_mutex_t* mutex, const char*) {
  pthread_mutexattr_t attributes;
  if (platform::InitMutexAttributes(&attributes) != 0) return -1;
  const bool made = platform::SetMutexType(&attributes, platform::kRecursiveMutex) == 0 &&
                    platform::InitMutex(mutex, &attributes) == 0;
  pthread_mutexattr_destroy(&attributes);
  return made ? 0 : -1;
}

int32_t kroNetPthreadMutexDestroy(pthread_mutex_t* mutex) {
  return platform::ThreadResult(pthread_mutex_destroy(mutex));
}

int32_t kroNetPthreadMutexLock(pthread_mutex_t* mutex) {
  return platform::ThreadResult(pthread_mutex_lock(mutex));
}

int32_t kroNetPthreadMutexUnlock(pthread_mutex_t* mutex) {
  return platform::ThreadResult(pthread_mutex_unlock(mutex));
}
