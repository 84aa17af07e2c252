// Turns what a check has found into a download for the task manager. Keeps nothing between calls.
// It is no failure if nothing is due, or if the setting AutomaticDownload says no.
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

  // `flags` are those of the check.
  int32_t PushTask(const UpdateChecker& checker, uint8_t flags);

  // A patch that needs a newer system brings that along, whatever the setting says: the update list
  // is fetched first, on the caller's thread.
  int32_t PushTask(PatchChecker& checker, const KroUpsrvUpdateCheckGameUpdateParam& param,
                   const KroUpsrvUpdateCheckGameUpdateResult& result);

 private:
  int32_t Start(const Update::DownloadTask& task);

  Update::TaskManager& manager_;
};

}  // namespace kro::Updater::Checker
