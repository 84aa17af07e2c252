// Keeps the last UpdateChecker, with its update list, for a day. Any thread may call it.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "system/rtc/rtc.h"
#include "updater/checker/system/update_checker.h"

namespace kro::Updater::Checker {

class Cache {
 public:
  // Stores a copy, which replaces the previous one.
  int32_t Update(const UpdateChecker& checker);

  // Stores the copy in `checker`. Returns kNotCached if there is none, and kCacheExpired if it is a
  // day old, or if the clock was set back to a time before it was stored.
  int32_t GetUpdateChecker(UpdateChecker* checker) const;
  // Forgets the copy. If GetUpdateChecker would fail, it changes nothing and returns the same code.
  int32_t Clear();

 private:
  int32_t CheckValid() const REQUIRES(lock_);

  mutable base::Mutex lock_;
  KroRtcTick stored_at_ GUARDED_BY(lock_) = 0;  // 0 while nothing is stored
  UpdateChecker copy_ GUARDED_BY(lock_);
};

}  // namespace kro::Updater::Checker
