// One check of one title for patches. The object keeps the packages that the check has found.
#pragma once

#include <cstdint>

#include "updater/checker/cancellation.h"
#include "updater/checker/game/game_update.h"
#include "updater/events/records.h"

namespace kro::Updater::Checker {

class PatchChecker {
 public:
  // `cancellation` must live longer than the checker.
  explicit PatchChecker(Cancellation& cancellation) : cancellation_(cancellation) {}
  ~PatchChecker() { kroGameUpdateTermInternal(&handle_); }
  PatchChecker(const PatchChecker&) = delete;
  PatchChecker& operator=(const PatchChecker&) = delete;

  // Runs the check. Call this only once. After a failure `result` is all zero.
  int32_t Check(const KroUpsrvUpdateCheckGameUpdateParam& param,
                KroUpsrvUpdateCheckGameUpdateResult* result);

  // Stores in `info` a package that the check has found. Returns kCheckCanceled if `cancellation`
  // is cancelled, kNoResultYet if the check has not succeeded, and kBadCheckArgument if there is no
  // package with that index.
  int32_t GetPackageInfo(int32_t index, KroGameUpdatePkgInfo* info);

  Cancellation& cancellation() const { return cancellation_; }

 private:
  Cancellation& cancellation_;
  KroGameUpdateHandleInternal handle_ = {};
  bool has_result_ = false;
};

}  // namespace kro::Updater::Checker
