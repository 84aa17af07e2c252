// One check of one title for patches. It keeps the packages that it has found.
#pragma once

#include <cstdint>

#include "updater/checker/cancellation.h"
#include "updater/checker/game/game_update.h"
#include "updater/events/records.h"

namespace kro::Updater::Checker {

class PatchChecker {
 public:
  // `cancellation` outlives the checker.
  explicit PatchChecker(Cancellation& cancellation) : cancellation_(cancellation) {}
  ~PatchChecker() { kroGameUpdateTermInternal(&handle_); }
  PatchChecker(const PatchChecker&) = delete;
  PatchChecker& operator=(const PatchChecker&) = delete;

  // Once. After a failure `result` is all zero.
  int32_t Check(const KroUpsrvUpdateCheckGameUpdateParam& param,
                KroUpsrvUpdateCheckGameUpdateResult* result);

  // kCheckCanceled; kNoResultYet unless the check has succeeded; kBadCheckArgument for the index.
  int32_t GetPackageInfo(int32_t index, KroGameUpdatePkgInfo* info);

  Cancellation& cancellation() const { return cancellation_; }

 private:
  Cancellation& cancellation_;
  KroGameUpdateHandleInternal handle_ = {};
  bool has_result_ = false;
};

}  // namespace kro::Updater::Checker
