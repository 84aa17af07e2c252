// Describes what a check has found as a download, and hands that to the task manager. Its functions
// return 0 too if there is nothing to download, or if the setting AutomaticDownload forbids it. It
// keeps nothing between calls.
#pragma once

#include <cstdint>

#include "updater/checker/game/patch_checker.h"
#include "updater/checker/system/update_checker.h"
#include "updater/events/records.h"
#include "updater/update/task_manager.h"

namespace kro::Updater::Checker {

class UpdateTaskDispatcher {
 public:
  explicit UpdateTaskDispatcher(Update::TaskManager& manager) : manager_(manager) {}

  // Has the system software downloaded that the check has found. `flags` are those of the check.
  int32_t PushTask(const UpdateChecker& checker, uint8_t flags);

  // Has the patch downloaded that the check has found. If the patch needs a newer system software,
  // that is downloaded too, whatever AutomaticDownload says. For this the update list is fetched
  // first, on the caller's thread.
  int32_t PushTask(PatchChecker& checker, const KroUpsrvUpdateCheckGameUpdateParam& param,
                   const KroUpsrvUpdateCheckGameUpdateResult& result);

 private:
  int32_t Start(const Update::DownloadTask& task);

  Update::TaskManager& manager_;
};

}  // namespace kro::Updater::Checker
