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
  frame::OrNoMemory(kNoMemory, [&] {
    if (!Update::TaskManager::IsIduMode()) CheckSystemSoftwareUpdate(type);
    if (type != kNetwork) CheckRecentlyPlayedGames(type);
    return 0;
  });
  handle_.patch_checker.reset();  // with its pools, which would lie idle for a day
}

void UpdateTrigger::CheckSystemSoftwareUpdate(UpdateCheckTriggerType type) {
  KroUpsrvUpdateCheckParam param = {};
  param.forceLevel = KRO_UPSRV_FORCE_LEVEL_AVAILABLE;
  if (type == kTimer) param.flags = KRO_UPSRV_CHECK_DOWNLOAD;
  KroUpsrvUpdateCheckResult result;
  calls_.system(handle_, param, &result);
}

void UpdateTrigger::CheckRecentlyPlayedGames(UpdateCheckTriggerType type) {
  std::vector<std::string> title_ids;
  if (app_db_.Open() != 0 || app_db_.GetRecentTitle(&title_ids) != 0) return;
  for (const std::string& title_id : title_ids) {
    if (handle_.cancellation.canceled()) return;
    CheckGamePatch(type, *app_db_.GetAppInfo(title_id));
  }
}

void UpdateTrigger::CheckGamePatch(UpdateCheckTriggerType type, const AppInfo& info) {
  KroUpsrvUpdateCheckGameUpdateParam param = {};
  param.marker = 1;
  std::ranges::copy(info.title_id, param.titleId);
  std::ranges::copy(info.app_version, param.appVersion);
  std::ranges::copy(info.content_id, param.contentId);
  param.flags = KRO_UPSRV_CHECK_OBEY_AUTO_DOWNLOAD;
  if (type == kTimer) param.flags |= KRO_UPSRV_CHECK_DOWNLOAD;
  KroUpsrvUpdateCheckGameUpdateResult result;
  calls_.game(handle_, param, &result);
}

}  // namespace kro::Updater::Scheduler
