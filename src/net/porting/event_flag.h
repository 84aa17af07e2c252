// A word of event bits that any thread sets and one thread waits for. Time-outs count on the
// monotonic clock: setting the time of day neither stretches nor ends a wait.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>

#include "base/mutex.h"

namespace net {

class EventFlag {
 public:
  void Set(uint32_t bits) EXCLUDES(mutex_);

  // Takes those of the `wanted` bits that are set, and returns them.
  uint32_t Take(uint32_t wanted) EXCLUDES(mutex_);

  // Returns as soon as one of the `wanted` bits is set, and leaves it there. False when the time is
  // over.
  bool Wait(uint32_t wanted, std::chrono::microseconds timeout) EXCLUDES(mutex_);

 private:
  base::Mutex mutex_;
  std::condition_variable_any changed_;
  uint32_t bits_ GUARDED_BY(mutex_) = 0;
};

}  // namespace net
