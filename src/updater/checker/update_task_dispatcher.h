// Describes what a check has found as a download, and hands that to the task manager. Its functions
// return 0 even if there is nothing to download, or if the setting AutomaticDownload forbids it. It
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

  // Asks for a download of the system software that the check has found. `flags` are those of the
  // check.
  int32_t PushTask(const UpdateChecker& checker, uint8_t flags);

  // Asks for a download of the patch that the check has found. If the patch needs newer system
  // software, first fetches the update list, on the caller's thread, and asks for a download of
  // that software too.
  int32_t PushTask(PatchChecker& checker, const KroUpsrvUpdateCheckGameUpdateParam& param,
                   const KroUpsrvUpdateCheckGameUpdateResult& result);

 private:
  int32_t Start(const Update::DownloadTask& task);

  Update::TaskManager& manager_;
};

}  // namespace kro::Updater::Checker
