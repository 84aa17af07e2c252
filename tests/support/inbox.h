// Collects what other threads report, such as the arguments of a callback. The test takes the items
// out in the order in which they came.
#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <utility>
#include <vector>

#include "base/mutex.h"

template <typename T>
class Inbox {
 public:
  void Put(const T& item) {
    base::Lock hold(lock_);
    items_.push_back(item);
    changed_.notify_all();
  }

  // Waits for `count` items and returns them. Returns fewer if they don't come within half a
  // minute.
  std::vector<T> Next(size_t count) {
    base::Lock hold(lock_);
    changed_.wait_for(lock_, std::chrono::seconds(30),
                      [&]() REQUIRES(lock_) { return items_.size() >= count; });
    const auto end = items_.begin() + std::min(count, items_.size());
    std::vector<T> next(items_.begin(), end);
    items_.erase(items_.begin(), end);
    return next;
  }

  // Returns the items that have come by now, without waiting.
  std::vector<T> Rest() {
    base::Lock hold(lock_);
    return std::exchange(items_, {});
  }

 private:
  base::Mutex lock_;
  std::condition_variable_any changed_;
  std::vector<T> items_ GUARDED_BY(lock_);
};
