#include "dreb_activities/download/package_kinds.h"

#include <cstdio>

#include "base/scope_exit.h"
#include "dreb/base/file/file_reader.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/engine/app_ut.h"
#include "dreb/engine/tasks/task_manager.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/system_logger.h"
#include "dreb/task_types/task_path_util.h"
#include "dreb_activities/download/download_error.h"
#include "dreb_activities/download/package_jobs.h"
#include "dreb_activities/download/pkg_installer.h"
#include "platform/log.h"

namespace oru {
namespace {

using Paths = OruTaskPathUtil;

KroDrebTaskSubType SubTypeOf(const OruPkgInformation& info) {
  switch (info.kind) {
    case OruPkgInformation::kGame:
      return KRO_DREB_TASK_SUB_TYPE_GAME;
    case OruPkgInformation::kPatch:
      return KRO_DREB_TASK_SUB_TYPE_PATCH;
    case OruPkgInformation::kAddOn:
    case OruPkgInformation::kAddOnWithoutData:
      return KRO_DREB_TASK_SUB_TYPE_ADD_ON;
    default:
      return KRO_DREB_TASK_SUB_TYPE_NONE;
  }
}

// Copies a package's bitmap into `folder`, and appends `suffix` to its name. Without the bitmap,
// the game's other chunks could never be fetched, so the copy has to survive a power cut. The
// backup of an older bitmap is deleted first. Otherwise a repair could restore the old one.
int32_t CopyBitmap(const orustring& package, const orustring& folder, const char* suffix) {
  orustring from, to, backup;
  int32_t result = Paths::ChangeExtensionForFennoxBitmap(package, from);
  if (result >= 0) result = Paths::ChangeDirectoryName(from, folder, to);
  if (result >= 0) result = Paths::GetBackupPath(to, backup);
  if (result >= 0) result = OruTaskPath::unlink(backup.c_str());
  if (result >= 0) result = OruFileUT::copy(from.c_str(), (to + suffix).c_str());
  return result < 0 ? result : OruFileUT::SyncDirectory(folder.c_str());
}

int32_t CheckPatchFits(const orustring& title_id, const orustring& path, const OruCancel& cancel) {
  OruFileReader game(&cancel), patch(&cancel);
  OruPkgInformation game_info, info;
  orustring game_path;
  int32_t result = Paths::GetInstalledAppPkgFilePathName(title_id, game_path);
  if (result >= 0) result = game.open(game_path.c_str(), 0);
  if (result >= 0) result = patch.open(path.c_str(), 0);
  if (result >= 0) result = OruYnResolver::GetPkgInfo(game, patch, game_info, info);
  if (result < 0) return result;
  if (game_info.first_count != info.first_count) return kBadData;
  if (!info.chunk_table.present) return kNoPatchChunkTable;
  if (!info.second_table.present) return kNoSecondChunkTable;
  OruFennoxChunkResolver resolver;
  result = resolver.Load(patch, info.chunk_table.offset, info.chunk_table.size);
  if (result >= 0) result = resolver.Load(patch, info.second_table.offset, info.second_table.size);
  return result;
}

int32_t MakePatchFolder(const orustring& title_id, orustring& folder) {
  const int32_t result = Paths::GetPatchDirectoryName(title_id, folder);
  return result < 0 ? result : OruFileUT::CreateDirectory(folder.c_str());
}

// Moves the patch into its title's patch folder, unless an earlier run has already done that.
int32_t StagePatch(const orustring& path, const orustring& folder, orustring& staged) {
  if (const int32_t error = Paths::ChangeDirectoryName(path, folder, staged); error < 0) {
    return error;
  }
  staged += ".new";
  if (OruFileUT::IsFileExists(path.c_str())) return OruFileUT::rename(path.c_str(), staged.c_str());
  return OruFileUT::IsFileExists(staged.c_str()) ? 0 : kPatchFileMissing;
}

int32_t ApplyStagedPatch(const orustring& title_id, const orustring& path,
                         const orustring& staged) {
  const int32_t result = OruPkgInstaller::ApplyPatch(title_id.c_str());
  if (result < 0 && !OruFileUT::IsFileExists(path.c_str())) {
    OruFileUT::rename(staged.c_str(), path.c_str());
  }
  return result;
}

}  // namespace

int32_t OruActDlPkgAuto::validatePkgInformation(uint32_t, const OruPkgInformation& info) {
  const KroDrebTaskSubType sub_type = SubTypeOf(info);
  if (sub_type == KRO_DREB_TASK_SUB_TYPE_NONE) return kBadData;
  const int32_t result = task_.setSubType(sub_type);
  return result < 0 ? result : kRunAnew;
}

int32_t OruActDlPkgGame::validatePkgInformation(uint32_t, const OruPkgInformation& info) {
  const bool empty_table = info.chunk_table.present && info.chunk_table.size == 0;
  return info.kind == info.kGame && !empty_table ? 0 : kNotSupported;
}

int32_t OruActDlPkgGame::onPkgInformationFixed(uint32_t item, const OruPkgInformation& info) {
  {
    OruParamTransaction values(task_.id());
    if (const int32_t error = values.open(); error < 0) return error;
    if (info.value_7c != 0)
      values.set(key::OfItem(key::kItemPrepromoteOffset, item), info.value_7c);
    if (const auto& table = info.chunk_table; table.present) {
      values.set(key::OfItem(key::kItemChunkOrderOffset, item), table.offset + table.size);
    }
    if (const int32_t error = values.commit(); error < 0) return error;
  }
  int32_t source_type = 0;
  orustring title_id;
  if (getValue(key::kSourceType, source_type) >= 0 &&
      source_type == KRO_DREB_DOWNLOAD_SOURCE_NETWORK &&
      info.content_id.GetTitleId(title_id) >= 0) {
    RequestPatchCheck(title_id);
  }
  return 0;
}

int32_t OruActDlPkgGame::getOutputPath(orustring& path) {
  return Paths::GetFullPath(task_.id(), Paths::GetAppPkgFileName(), path);
}

int32_t OruActDlPkgGame::preInstall(const orustring&, const orustring& path) {
  OruFennoxChunkResolver resolver;
  OruFennoxBitmap bitmap;
  orustring bitmap_path;
  bool sequential_only = false;
  OruPkgInformation info;
  int32_t result = OruFennoxUT::LoadPackage(path, info, resolver, &cancel_);
  if (result >= 0) result = Paths::ChangeExtensionForFennoxBitmap(path, bitmap_path);
  if (result >= 0) result = bitmap.open(bitmap_path.c_str());
  if (result >= 0) result = getValue(key::kSequentialOnly, sequential_only, false);
  if (result < 0 || !sequential_only) return result;

  OruFennoxLocusList status;
  OruFennoxUT::GenerateChunkStatusFromBitmap(bitmap, resolver, ORU_FENNOX_LOCUS_NOT_DOWNLOADED,
                                             status);
  for (uint32_t id = 0; id < status.size(); ++id) {
    if (status[id] == ORU_FENNOX_LOCUS_LOCAL_FAST) platform::Log("chunk #%u enable\n", id);
  }
  return setValue(key::kFennoxAppStatus, status);
}

int32_t OruActDlPkgGame::postInstall(const orustring& title_id, const orustring& path) {
  orustring folder;
  int32_t result = Paths::GetAppDirectoryName(title_id, folder);
  if (result >= 0) result = CopyBitmap(path, folder, "");
  if (result < 0) return result;
  if (const auto manager = OruTaskManager::GetInstance()) manager->createFennoxTask(task_.id());
  KroDrebTaskProgress progress;
  task_.getProgress(progress);
  OruSystemLogger::ReportDownloadSegmentCompleted(title_id, progress.total_length);
  return 0;
}

int32_t OruActDlPkgGameAc::validatePkgInformation(uint32_t, const OruPkgInformation& info) {
  return SubTypeOf(info) == KRO_DREB_TASK_SUB_TYPE_ADD_ON ? 0 : kNotSupported;
}

int32_t OruActDlPkgGameAc::getOutputPath(orustring& path) {
  return Paths::GetFullPath(task_.id(), Paths::GetGameAcPkgFileName(), path);
}

bool OruActDlPkgGameAc::canInstall(const orustring&, const orustring&) {
  orustring content_id;
  bool can = false;
  return getValue(key::kContentId, content_id) >= 0 &&
         OruPkgInstaller::CanInstallGameAc(content_id.c_str(), can) >= 0 && can;
}

int32_t OruActDlPkgGameAc::install(const orustring&, const orustring& path) {
  return OruPkgInstaller::InstallGameAc(path.c_str());
}

int32_t OruActDlPkgGamePatch::validatePkgInformation(uint32_t, const OruPkgInformation& info) {
  return info.kind == info.kPatch ? 0 : kNotSupported;
}

int32_t OruActDlPkgGamePatch::getOutputPath(orustring& path) {
  return Paths::GetFullPath(task_.id(), Paths::GetGamePatchPkgFileName(), path);
}

bool OruActDlPkgGamePatch::canInstall(const orustring& title_id, const orustring&) {
  bool running = false;
  return OruAppUT::IsApplicationRunning(title_id, running) < 0 || !running;
}

int32_t OruActDlPkgGamePatch::preInstall(const orustring& title_id, const orustring&) {
  bool installed = false;
  const int32_t result = OruAppUT::IsApplicationInstalled(title_id, installed);
  return result < 0 ? result : installed ? 0 : kStopQuietly;
}

int32_t OruActDlPkgGamePatch::install(const orustring& title_id, const orustring& path) {
  const int32_t result = OruPkgInstaller::ProhibitLaunchOfApplication(title_id.c_str());
  if (result < 0) return result;
  const base::ScopeExit allow([&] { OruPkgInstaller::AllowLaunchOfApplication(title_id.c_str()); });
  bool preinstalled = false;
  OruAppUT::IsApplicationPreInstalled(title_id, preinstalled);
  return preinstalled ? preInstallForGamePreInstalled(title_id, path)
                      : preInstallForGameDownload(title_id, path);
}

int32_t OruActDlPkgGamePatch::preInstallForGameDownload(const orustring& title_id,
                                                        const orustring& path) {
  const auto manager = OruTaskManager::GetInstance();
  KroDrebTaskId game_task;
  if (!manager || manager->findFennoxTaskId(title_id, game_task) < 0) return kStopQuietly;
  if (const int32_t error = manager->taskFetchLock(game_task); error < 0) return error;
  const base::ScopeExit unlock([&] { manager->taskFetchUnlock(game_task); });

  orustring folder, staged;
  int32_t result = manager->stopDownloadTask(game_task);
  if (result >= 0) result = CheckPatchFits(title_id, path, cancel_);
  if (result >= 0) result = MakePatchFolder(title_id, folder);
  if (result >= 0) result = CopyBitmap(path, folder, ".new");
  if (result >= 0) result = StagePatch(path, folder, staged);
  if (result >= 0) result = OruParamTransaction::set(game_task, key::kFennoxPatchStaged, true);
  if (result < 0) return result;
  if (const int32_t error = ApplyStagedPatch(title_id, path, staged); error < 0) {
    OruParamTransaction::set(game_task, key::kFennoxPatchStaged, false);
    return error;
  }
  manager->startDownloadTask(game_task);
  return 0;
}

int32_t OruActDlPkgGamePatch::preInstallForGamePreInstalled(const orustring& title_id,
                                                            const orustring& path) {
  orustring folder, staged;
  int32_t result = MakePatchFolder(title_id, folder);
  if (result >= 0) result = StagePatch(path, folder, staged);
  return result < 0 ? result : ApplyStagedPatch(title_id, path, staged);
}

}  // namespace oru
