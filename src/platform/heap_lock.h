// The lock of a heap. An ordinary mutex would take longer than the allocation that it guards. This
// one is taken by a single exchange and released by a single store.
//
// A thread that finds it taken doesn't sleep but tries again until it is free. That makes sense
// only if the holder never waits for anything, so only heaps use this lock.
#pragma once

#include <sched.h>

#include <atomic>

#include "base/thread_annotations.h"

namespace platform {

// A static HeapLock is usable before `main`, since it is initialised at compile time.
class CAPABILITY("mutex") HeapLock {
 public:
  void Lock() ACQUIRE() {
    while (taken_.exchange(true, std::memory_order_acquire)) AwaitRelease();
  }
  void Unlock() RELEASE() { taken_.store(false, std::memory_order_release); }

 private:
  // Normally the lock is free again after a few checks. If not, the kernel has paused the holder,
  // which may need the processor that this thread runs on. sched_yield gives it that processor,
  // since no thread of this process has a real-time priority.
  [[gnu::noinline]] void AwaitRelease() const {
    for (int looks = 0; taken_.load(std::memory_order_relaxed); ++looks) {
      if (looks >= 100) sched_yield();
    }
  }

  std::atomic<bool> taken_ = false;
};

}  // namespace platform
