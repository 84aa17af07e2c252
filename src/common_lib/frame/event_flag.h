// Event bits that one thread sets to wake another. Each bit stands for one event, and the code that
// uses the flag decides which.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "platform/wait.h"

namespace frame {

class EventFlag {
 public:
  // Sets these bits, in addition to those that are already set, and wakes the threads that wait for
  // them.
  void Set(uint64_t bits) EXCLUDES(mutex_);

  // Clears the `wanted` bits and returns those of them that were set. Doesn't wait.
  uint64_t Take(uint64_t wanted) EXCLUDES(mutex_);

  // Waits until at least one of the `wanted` bits is set. The bits stay set; call Take to clear
  // them. Returns false if `deadline` has passed and none of them is set.
  bool Wait(uint64_t wanted, platform::Deadline deadline = platform::kNever) EXCLUDES(mutex_);

 private:
  base::Mutex mutex_;
  platform::Condition changed_;
  uint64_t bits_ GUARDED_BY(mutex_) = 0;
};

}  // namespace frame
