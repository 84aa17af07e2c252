// The threads of the socket layer's clients. Results: net_error.h, or the thread library's
// (system/kernel/error.h).
#pragma once

#include <pthread.h>

#include <cstdint>

// What a new thread runs. The caller keeps this record until the thread has ended.
struct KroNetThreadParam {
  void (*entry)(void* argument);
  void* argument;
};

int32_t kroNetThreadCreate(pthread_t* thread, KroNetThreadParam* parameters, const char* name);
int32_t kroNetThreadJoin(pthread_t thread);
[[noreturn]] void kroNetThreadExit();

int32_t kroNetUsleep(int32_t microseconds);
