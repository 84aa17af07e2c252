// The network library's mutex for its clients: a recursive one.
#pragma once

#include <pthread.h>

#include <cstdint>

// 0 or -1. The name is not kept.
int32_t kroNetPthreadMutexInit(pthread_mutex_t* mutex, const char* name = nullptr);

// 0 or an error number of platform/errors.h, which is positive.
int32_t kroNetPthreadMutexDestroy(pthread_mutex_t* mutex);
int32_t kroNetPthreadMutexLock(pthread_mutex_t* mutex);
int32_t kroNetPthreadMutexUnlock(pthread_mutex_t* mutex);
