#include "updater/checker/system/cache.h"

namespace kro::Updater::Checker {

constexpr uint64_t kLifetimeSeconds = 86400;

int32_t Cache::Update(const UpdateChecker& checker) {
  UpdateChecker copy = checker;  // may throw, so it comes before anything is changed
  base::Lock hold(lock_);
  if (const int32_t result = kroRtcGetCurrentTick(&stored_at_)) return result;
  copy_ = std::move(copy);
  return 0;
}

int32_t Cache::GetUpdateChecker(UpdateChecker* checker) const {
  base::Lock hold(lock_);
  if (const int32_t result = CheckValid()) return result;
  *checker = copy_;
  return 0;
}

int32_t Cache::Clear() {
  base::Lock hold(lock_);
  if (const int32_t result = CheckValid()) return result;
  stored_at_ = 0;
  copy_ = {};
  return 0;
}

int32_t Cache::CheckValid() const {
  if (stored_at_ == 0) return kNotCached;
  KroRtcTick now;
  if (const int32_t result = kroRtcGetCurrentTick(&now)) return result;
  return (now - stored_at_) / kroRtcGetTickResolution() < kLifetimeSeconds ? 0 : kCacheExpired;
}

}  // namespace kro::Updater::Checker
