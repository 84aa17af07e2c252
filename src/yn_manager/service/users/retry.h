// Decides when to repeat something that has failed: after a first pause, which doubles with each
// further failure in a row, up to an hour. A random extra time is added to each pause
// (platform/random.h).
#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

#include "platform/clock.h"
#include "platform/random.h"

namespace KroYnManager {

class Retry {
 public:
  explicit Retry(std::chrono::seconds first_pause) : first_pause_(first_pause) {}

  // Has to be called after a failure. Plans the next attempt.
  void Schedule() {
    due_ = platform::After(platform::Spread(pause_));
    pause_ = std::min<std::chrono::seconds>(2 * pause_, std::chrono::hours(1));
  }
  // Has to be called after a success.
  void Reset() { *this = Retry(first_pause_); }

  // Returns when the next attempt is due, or kNever if there is nothing to repeat.
  platform::Deadline due() const { return due_; }
  // Returns true, once, when the next attempt is due. The caller then makes it.
  bool TakeIfDue() {
    if (platform::Now() < due_) return false;
    due_ = platform::kNever;
    return true;
  }

 private:
  std::chrono::seconds first_pause_;
  std::chrono::seconds pause_ = first_pause_;
  platform::Deadline due_ = platform::kNever;
};

}  // namespace KroYnManager
