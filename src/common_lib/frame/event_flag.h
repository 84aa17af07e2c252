// A word of event bits that any thread sets and any waits for.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "platform/wait.h"

namespace frame {

class EventFlag {
 public:
  void Set(uint64_t bits) EXCLUDES(mutex_);

  // Takes those of the `wanted` bits that are set, and returns them.
  uint64_t Take(uint64_t wanted) EXCLUDES(mutex_);

  // Returns as soon as one of the `wanted` bits is set, and leaves it there. False when the time is
  // over.
  bool Wait(uint64_t wanted, platform::Deadline deadline = platform::kNever) EXCLUDES(mutex_);

 private:
  base::Mutex mutex_;
  platform::Condition changed_;
  uint64_t bits_ GUARDED_BY(mutex_) = 0;
};

}  // namespace frame
