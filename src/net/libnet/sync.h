// Syncs: one thread sets signal bits, another waits for them. A sync that begins with the bits 1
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
  // Waits until there are bits, takes all of them, and returns them. `timeout` is in microseconds;
  // null means no limit. When the time is up, `*timeout` becomes -1 and the result is 0.
  int32_t Wait(int32_t* timeout) EXCLUDES(mutex_);
  // Replaces the bits, and wakes nobody.
  void Reset(int32_t bits) EXCLUDES(mutex_);

  // Takes the sync as a lock, for base::Lock. A thread that has it must not take it again.
  void Lock() ACQUIRE() { Wait(nullptr); }
  void Unlock() RELEASE() { Signal(1); }

 private:
  base::Mutex mutex_;
  platform::Condition changed_;
  int32_t bits_ GUARDED_BY(mutex_);
};

// Gives a sync its first bits. `name` is ignored.
int32_t kroNetSyncCreate(KroNetSync* sync, int32_t bits, const char* name);
int32_t kroNetSyncDestroy(KroNetSync* sync);
int32_t kroNetSyncWait(KroNetSync* sync, int32_t* timeout);
int32_t kroNetSyncSignal(KroNetSync* sync, int32_t bits);

// Returns the lock of the DHCP client for 0, that of the DHCP server for 1, and null for any other
// number.
KroNetSync* kroNetSyncGet(int32_t which);
