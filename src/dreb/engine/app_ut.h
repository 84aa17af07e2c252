// Functions that return whether a title is running or installed. All calls may be made from any
// thread and under any lock.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/mutex.h"
#include "dreb/base/heap.h"

namespace oru {

class OruAppUT {
 public:
  // A title is running from the notice that it will start until the notice that it has stopped
  // (OruTaskManager). Returns kNotInitialized unless the engine is started.
  static int32_t IsApplicationRunning(std::string_view title_id, bool& running);
  // A title is installed if its package is in its folder. Returns kBadArgument if `title_id` isn't
  // a title id.
  static int32_t IsApplicationInstalled(std::string_view title_id, bool& installed);
  // A title is gone if its package isn't in its folder. If a disk error hides that, it doesn't
  // count as gone. Returns kBadArgument if `title_id` isn't a title id.
  static int32_t IsApplicationGone(std::string_view title_id, bool& gone);
  // A title came with the console if it has a folder in "/preinst2/app". Returns kBadArgument if
  // `title_id` isn't a title id.
  static int32_t IsApplicationPreInstalled(std::string_view title_id, bool& installed);

  // Marks the title as running. Only the task manager calls this.
  int32_t Add(std::string_view title_id);
  // Marks the title as not running. Only the task manager calls this.
  void Remove(std::string_view title_id);

 private:
  mutable base::Mutex mutex_;
  oruset<orustring> running_ GUARDED_BY(mutex_);
};

}  // namespace oru
