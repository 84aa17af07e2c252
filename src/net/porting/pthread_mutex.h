// A recursive mutex for clients of the network library. Nothing in this process calls this.
#pragma once

#include <pthread.h>

#include <cstdint>

// Makes a mutex. Returns 0 or -1. `name` is ignored.
int32_t kroNetPthreadMutexInit(pthread_mutex_t* mutex, const char* name = nullptr);

// Destroys a mutex. Returns 0, or a positive error number of platform/errors.h.
int32_t kroNetPthreadMutexDestroy(pthread_mutex_t* mutex);
// Takes the mutex. Returns 0, or a positive error number of platform/errors.h.
int32_t kroNetPthreadMutexLock(pthread_mutex_t* mutex);
// Releases the mutex. Returns 0, or a positive error number of platform/errors.h.
int32_t kroNetPthreadMutexUnlock(pthread_mutex_t* mutex);
