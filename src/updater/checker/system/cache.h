// Keeps one checker with its list for less than a day. Safe from any thread.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "system/rtc/rtc.h"
#include "updater/checker/system/update_checker.h"

namespace kro::Updater::Checker {

class Cache {
 public:
  int32_t Update(const UpdateChecker& checker);

  // Both give kNotCached or kCacheExpired, and then change nothing. A clock that is set back before
  // the time of storing expires the copy too.
  int32_t GetUpdateChecker(UpdateChecker* checker) const;
  int32_t Clear();

 private:
  int32_t CheckValid() const REQUIRES(lock_);

  mutable base::Mutex lock_;
  KroRtcTick stored_at_ GUARDED_BY(lock_) = 0;  // 0 while it is empty
  UpdateChecker copy_ GUARDED_BY(lock_);
};

}  // namespace kro::Updater::Checker
