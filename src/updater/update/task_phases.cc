// How a task goes through its phases. Nothing in this process calls this, because only the main
// system moves tasks through their phases.
#include "updater/events/updater_error.h"
#include "updater/update/dreb_wrapper.h"
#include "updater/update/task.h"

namespace kro::Updater::Update {

constexpr std::chrono::milliseconds kBetweenLooksAtDownload{500};

int32_t Task::ChangePhase(TaskPhase next) {
  base::Lock hold(lock_);
  if (!IsPhase(next) || (next != info_.phase + 1 && next != KRO_UPSRV_TASK_FATAL_ERROR)) {
    return kBadArgument;
  }
  Enter(next);
  return 0;
}

int32_t Task::Process(TaskPhase phase) {
  base::Lock hold(lock_);
  switch (phase) {
    case KRO_UPSRV_TASK_CREATED:
    case KRO_UPSRV_TASK_WAITING_FOR_REBOOT:
      return AwaitEndOf(phase);
    case KRO_UPSRV_TASK_STARTED:
      return Register();
    case KRO_UPSRV_TASK_DOWNLOADING:
      return FollowDownload();
    case KRO_UPSRV_TASK_FATAL_ERROR:
      return AwaitCancel();
    default:
      return IsPhase(phase) ? 0 : kRefused;
  }
}

int32_t Task::AwaitEndOf(TaskPhase phase) {
  while (info_.phase == phase && !info_.canceled) changed_.Wait(lock_);
  return info_.canceled ? kCanceled : 0;
}

int32_t Task::Register() {
  if (info_.canceled) return kCanceled;
  if (!info_.download) return kBadState;
  if (info_.download->sub_type != KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE) return kBadParameter;
  if (const int32_t result = DrebWrapper::RegisterTask()) return result;
  info_.download->dreb_task_id = KRO_DREB_INVALID_TASK_ID;  // only the main system learns it
  Leave(KRO_UPSRV_TASK_STARTED);
  return 0;
}

// Asks the transfer engine for its progress again and again, because the engine reports none on its
// own.
int32_t Task::FollowDownload() {
  KroUpsrvUpdateProgressParams& progress = progress_[KRO_UPSRV_TASK_DOWNLOADING];
  while (info_.phase == KRO_UPSRV_TASK_DOWNLOADING && !info_.canceled) {
    if (const int32_t result = GetDownloadProgress(&progress)) return result;
    if (progress.progress == 1) return Leave(KRO_UPSRV_TASK_DOWNLOADING);
    changed_.WaitUntil(lock_, platform::After(kBetweenLooksAtDownload));
  }
  return info_.canceled ? kCanceled : 0;
}

}  // namespace kro::Updater::Update
