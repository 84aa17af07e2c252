// The lock of a heap. An ordinary mutex takes longer than the allocation that it guards. This one
// is taken by one exchange and given back by one store.
//
// A thread that finds it taken stays awake until it is free. So it is for heaps alone: whoever
// holds it never waits.
#pragma once

#include <sched.h>

#include <atomic>

#include "base/thread_annotations.h"

namespace platform {

// Needs no initialiser at run time, so a static one is usable before `main`.
class CAPABILITY("mutex") HeapLock {
 public:
  void Lock() ACQUIRE() {
    while (taken_.exchange(true, std::memory_order_acquire)) AwaitRelease();
  }
  void Unlock() RELEASE() { taken_.store(false, std::memory_order_release); }

 private:
  // The holder is done within a few looks, unless the host has stopped it. Then it may need this
  // thread's processor to go on. It gets that, since no thread here has a real-time priority.
  [[gnu::noinline]] void AwaitRelease() const {
    for (int looks = 0; taken_.load(std::memory_order_relaxed); ++looks) {
      if (looks >= 100) sched_yield();
    }
  }

  std::atomic<bool> taken_ = false;
};

}  // namespace platform
