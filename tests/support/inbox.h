// What other threads have said, for the test to read in order.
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

  // The next ones; fewer if they don't come within half a minute.
  std::vector<T> Next(size_t count) {
    base::Lock hold(lock_);
    changed_.wait_for(lock_, std::chrono::seconds(30),
                      [&]() REQUIRES(lock_) { return items_.size() >= count; });
    const auto end = items_.begin() + std::min(count, items_.size());
    std::vector<T> next(items_.begin(), end);
    items_.erase(items_.begin(), end);
    return next;
  }

  // Those that have come by now.
  std::vector<T> Rest() {
    base::Lock hold(lock_);
    return std::exchange(items_, {});
  }

 private:
  base::Mutex lock_;
  std::condition_variable_any changed_;
  std::vector<T> items_ GUARDED_BY(lock_);
};
