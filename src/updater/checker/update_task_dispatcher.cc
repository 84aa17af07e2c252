#include "updater/checker/update_task_dispatcher.h"

#include "base/text.h"
#include "system/kernel/process.h"
#include "updater/update/console.h"

namespace kro::Updater::Checker {
namespace {

bool IsAutoDownloadOff() { return IntegerSetting(setting::kAutomaticDownload) == 0; }

}  // namespace

int32_t UpdateTaskDispatcher::PushTask(const UpdateChecker& checker, uint8_t flags) {
  if (!(flags & KRO_UPSRV_CHECK_IGNORE_AUTO_DOWNLOAD) && IsAutoDownloadOff()) return 0;
  bool available;
  int32_t result = checker.CheckSystemUpdate(&available);
  if (result != 0 || !available) return result;
  KroUpsrvUpdateCheckResult required;
  result = checker.CheckForceSystemUpdate(KRO_UPSRV_FORCE_LEVEL_SYSTEM_1, {}, &required);
  VogInfo package;
  if (result == 0) result = checker.GetSystemVogInfo(&package);
  if (result != 0) return result;

  Update::DownloadTask task(KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE);
  task.title = package.label;
  task.forced = required == KRO_UPSRV_CHECK_RESULT_UPDATE;
  result = task.AddItem(
      {package.url, Update::LocalVogPath(package.version), package.size, package.version});
  return result != 0 ? result : Start(task);
}

int32_t UpdateTaskDispatcher::PushTask(PatchChecker& checker,
                                       const KroUpsrvUpdateCheckGameUpdateParam& param,
                                       const KroUpsrvUpdateCheckGameUpdateResult& result) {
  if ((param.flags & KRO_UPSRV_CHECK_OBEY_AUTO_DOWNLOAD) && IsAutoDownloadOff()) return 0;
  if (result.status == KRO_GAME_UPDATE_PATCH_NEEDS_SYSTEM_UPDATE) {
    UpdateChecker system;
    if (system.ParseUpdateList(/*never_skip=*/false, checker.cancellation()) == 0) {
      PushTask(system, KRO_UPSRV_CHECK_IGNORE_AUTO_DOWNLOAD);
    }
  }
  if (result.packageCount == 0) return 0;

  Update::DownloadTask task(KRO_DREB_TASK_SUB_TYPE_PATCH);
  task.title = result.title;
  task.title_id = base::FieldText(param.titleId);
  task.content_id = base::FieldText(param.contentId);
  task.current_patch_version = base::FieldText(param.appVersion);
  task.download_patch_version = result.latestVersion;
  for (uint32_t i = 0; i < result.packageCount; ++i) {
    KroGameUpdatePkgInfo package;
    if (const int32_t code = checker.GetPackageInfo(i, &package)) return code;
    if (const int32_t code =
            task.AddItem({package.manifestUrl, "", package.size, kRunningVersion})) {
      return code;
    }
  }
  return Start(task);
}

int32_t UpdateTaskDispatcher::Start(const Update::DownloadTask& task) {
  KroDrebTaskId held;
  return manager_.RequestDownload(task, &held);
}

}  // namespace kro::Updater::Checker
