#include "updater/scheduler/update_trigger.h"

#include <algorithm>

#include "common_lib/frame/no_memory.h"
#include "system/power_control/disk_hold.h"
#include "updater/update/console.h"
#include "updater/update/task_manager.h"

namespace kro::Updater::Scheduler {

using enum UpdateCheckTriggerType;

void UpdateTrigger::CheckUpdate(UpdateCheckTriggerType type) {
  const DiskHold disk(kModuleName);
  if (!Update::TaskManager::IsIduMode()) {
    frame::OrNoMemory(kNoMemory, [&] { return CheckSystemSoftwareUpdate(type); });
  }
  if (type != kNetwork) {
    frame::OrNoMemory(kNoMemory, [&] { return CheckRecentlyPlayedGames(type); });
  }
  handle_.patch_checker.reset();  // or its memory for the network would be held until the next day
}

int32_t UpdateTrigger::CheckSystemSoftwareUpdate(UpdateCheckTriggerType type) {
  KroUpsrvUpdateCheckParam param = {};
  param.forceLevel = KRO_UPSRV_FORCE_LEVEL_AVAILABLE;
  if (type == kTimer) param.flags = KRO_UPSRV_CHECK_DOWNLOAD;
  KroUpsrvUpdateCheckResult result;
  return calls_.system(handle_, param, &result);
}

int32_t UpdateTrigger::CheckRecentlyPlayedGames(UpdateCheckTriggerType type) {
  std::vector<std::string> title_ids;
  int32_t result = app_db_.Open();
  if (result == 0) result = app_db_.GetRecentTitle(&title_ids);
  for (const std::string& title_id : title_ids) {
    if (handle_.cancellation.IsCanceled()) break;
    frame::OrNoMemory(kNoMemory,
                      [&] { return CheckGamePatch(type, *app_db_.GetAppInfo(title_id)); });
  }
  return result;
}

int32_t UpdateTrigger::CheckGamePatch(UpdateCheckTriggerType type, const AppInfo& info) {
  KroUpsrvUpdateCheckGameUpdateParam param = {};
  param.marker = 1;
  std::ranges::copy(info.title_id, param.titleId);
  std::ranges::copy(info.app_version, param.appVersion);
  std::ranges::copy(info.content_id, param.contentId);
  param.flags = KRO_UPSRV_CHECK_OBEY_AUTO_DOWNLOAD;
  if (type == kTimer) param.flags |= KRO_UPSRV_CHECK_DOWNLOAD;
  KroUpsrvUpdateCheckGameUpdateResult result;
  return calls_.game(handle_, param, &result);
}

}  // namespace kro::Updater::Scheduler
