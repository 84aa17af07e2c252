#include "updater/update/task_manager.h"

#include "dreb/task_types/task_word.h"
#include "system/kernel/file.h"
#include "system/kernel/process.h"
#include "system/power_control/disk_hold.h"
#include "updater/update/console.h"
#include "updater/update/dreb_wrapper.h"

namespace kro::Updater::Update {
namespace {

bool Restore(const KroDrebQueryTaskResult& stored, TaskPhase phase, TaskQueue& queue) {
  DownloadTask download(KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE);
  if (DrebWrapper::GetDownloadTask(stored.task_id, &download) != 0) return false;
  if (download.source_type != KRO_DREB_DOWNLOAD_SOURCE_NETWORK && !TaskManager::IsIduMode()) {
    return false;
  }
  const bool failed = oru::TaskWord::Failed::Of(stored.param);
  queue.CreateTask({.phase = failed ? KRO_UPSRV_TASK_FATAL_ERROR : phase,
                    .requester = TaskRequester::kRestore,
                    .error_code = failed ? 1 : 0,
                    .download = std::move(download)});
  return true;
}

// Creates an update task for the transfer engine's task, if there is still something to do for it.
// Returns false if the engine's task can't be used.
bool TakeOver(const KroDrebQueryTaskResult& stored, uint32_t installed_version, TaskQueue& queue) {
  const KroDrebTaskRunState run_state = oru::TaskWord::RunState::Of(stored.param);
  if (run_state <= DrebWrapper::kTransferring) {
    return Restore(stored, KRO_UPSRV_TASK_DOWNLOADING, queue);
  }
  if (run_state == DrebWrapper::kTransferred) {
    return Restore(stored, KRO_UPSRV_TASK_GETTING_METADATA, queue);
  }
  if (run_state != DrebWrapper::kComplete) return true;

  uint32_t version;
  if (DrebWrapper::GetSdkVersion(stored.task_id, &version) != 0) return false;
  if (version == installed_version) return true;
  struct stat package;
  return kroKernelStat(LocalVogPath(kRunningVersion), &package) == 0 &&
         Restore(stored, KRO_UPSRV_TASK_WAITING_FOR_EULA, queue);
}

}  // namespace

int32_t TaskManager::Initialize() {
  uint32_t installed_version;
  if (const int32_t result = GetCurrentSdkVersion(&installed_version)) return result;
  const DiskHold disk(kModuleName);
  if (!disk.held()) return kFailed;
  std::vector<KroDrebQueryTaskResult> tasks;
  if (const int32_t result = DrebWrapper::ListSystemUpdates(&tasks)) return result;
  for (const KroDrebQueryTaskResult& stored : tasks) {
    if (!TakeOver(stored, installed_version, queue_)) kroKernelUnlink("eula.xml");
  }
  const int32_t result = queue_.StartWorker();
  initialized_ = result == 0;
  return result;
}

int32_t TaskManager::RequestDownload(const DownloadTask& download, KroDrebTaskId* held) {
  return initialized_ ? DrebWrapper::RegisterIfNewer(download, held) : kNotInitialized;
}

}  // namespace kro::Updater::Update
