// Syncs: a word of signal bits that one thread sets and another waits for. One that begins with 1
// serves as a lock. Results: net_error.h.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "platform/wait.h"

class CAPABILITY("mutex") KroNetSync {
 public:
  explicit KroNetSync(int32_t bits = 0) : bits_(bits) {}

  // Adds bits and wakes one waiter.
  void Signal(int32_t bits) EXCLUDES(mutex_);
  // Waits until there are bits, and takes them all. `timeout` is in microseconds, or null for no
  // limit; when it is over it becomes -1, and the result 0.
  int32_t Wait(int32_t* timeout) EXCLUDES(mutex_);
  void Reset(int32_t bits) EXCLUDES(mutex_);

  // For base::Lock. Not recursive.
  void Lock() ACQUIRE() { Wait(nullptr); }
  void Unlock() RELEASE() { Signal(1); }

 private:
  base::Mutex mutex_;
  platform::Condition changed_;
  int32_t bits_ GUARDED_BY(mutex_);
};

// The name is not kept.
int32_t kroNetSyncCreate(KroNetSync* sync, int32_t bits, const char* name);
int32_t kroNetSyncDestroy(KroNetSync* sync);
int32_t kroNetSyncWait(KroNetSync* sync, int32_t* timeout);
int32_t kroNetSyncSignal(KroNetSync* sync, int32_t bits);

// The lock of the DHCP client for 0, of the DHCP server for 1; else null.
KroNetSync* kroNetSyncGet(int32_t which);
