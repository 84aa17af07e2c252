// What is known of titles. Safe from any thread, and under any lock.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/mutex.h"
#include "dreb/base/heap.h"

namespace oru {

class OruAppUT {
 public:
  // From the notice that it will start to the one that it has stopped. kNotInitialized without the
  // engine.
  static int32_t IsApplicationRunning(std::string_view title_id, bool& running);
  // Its package is in its folder; it has a folder among those that came with the console.
  // kBadArgument for what is no title id.
  static int32_t IsApplicationInstalled(std::string_view title_id, bool& installed);
  static int32_t IsApplicationPreInstalled(std::string_view title_id, bool& installed);

  // The titles that run. For the task manager, which has the one object.
  int32_t Add(std::string_view title_id);
  void Remove(std::string_view title_id);

 private:
  mutable base::Mutex mutex_;
  oruset<orustring> running_ GUARDED_BY(mutex_);
};

}  // namespace oru
