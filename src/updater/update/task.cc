#include "updater/update/task.h"

#include <algorithm>

#include "dreb/task_types/task_word.h"
#include "updater/events/updater_error.h"
#include "updater/update/dreb_wrapper.h"

namespace kro::Updater::Update {
namespace {

constexpr std::chrono::milliseconds kBetweenLooksAtDownload{500};

bool IsPhase(TaskPhase phase) {
  return phase >= KRO_UPSRV_TASK_CREATED && phase <= KRO_UPSRV_TASK_FATAL_ERROR;
}

}  // namespace

TaskInfo Task::info() const {
  base::Lock hold(lock_);
  return info_;
}

void Task::SetRequester(TaskRequester requester) {
  base::Lock hold(lock_);
  info_.requester = requester;
}

void Task::SetDownloadTask(const DownloadTask& download) {
  base::Lock hold(lock_);
  info_.download = download;
}

int32_t Task::Start() {
  base::Lock hold(lock_);
  return info_.canceled || info_.download ? Leave(KRO_UPSRV_TASK_CREATED) : kBadState;
}

int32_t Task::DoUpdate() {
  base::Lock hold(lock_);
  return Leave(KRO_UPSRV_TASK_WAITING_FOR_UPDATE);
}

int32_t Task::ChangePhase(TaskPhase next) {
  base::Lock hold(lock_);
  if (!IsPhase(next) || (next != info_.phase + 1 && next != KRO_UPSRV_TASK_FATAL_ERROR)) {
    return kBadArgument;
  }
  Enter(next);
  return 0;
}

void Task::Cancel() {
  base::Lock hold(lock_);
  info_.canceled = true;
  changed_.NotifyAll();
}

int32_t Task::DoTask() {
  base::Lock hold(lock_);
  return AwaitCancel();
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

int32_t Task::GetProgress(KroUpsrvUpdateProgressParams* progress) const {
  base::Lock hold(lock_);
  progress->progress = 0;
  progress->remainingSeconds = 0;
  switch (info_.phase) {
    case KRO_UPSRV_TASK_DOWNLOADING:
      return GetDownloadProgress(progress);
    case KRO_UPSRV_TASK_CREATED:
    case KRO_UPSRV_TASK_STARTED:
    case KRO_UPSRV_TASK_IMAGE_WRITING:
    case KRO_UPSRV_TASK_FATAL_ERROR:
      return 0;
    default:
      progress->progress = 1;
      return 0;
  }
}

int32_t Task::GetProgress(TaskPhase phase, KroUpsrvUpdateProgressParams* progress) const {
  if (!IsPhase(phase)) return kBadParameter;
  base::Lock hold(lock_);
  if (phase != KRO_UPSRV_TASK_IMAGE_WRITING) *progress = progress_[phase];
  return 0;
}

int32_t Task::Leave(TaskPhase phase) {
  if (info_.canceled) return kCanceled;
  if (info_.phase != phase) return kBadState;
  Enter(static_cast<TaskPhase>(phase + 1));
  return 0;
}

void Task::Enter(TaskPhase phase) {
  progress_[info_.phase].progress = 1;
  progress_[info_.phase].remainingSeconds = 0;
  info_.phase = phase;
  changed_.NotifyAll();
}

int32_t Task::AwaitEndOf(TaskPhase phase) {
  while (info_.phase == phase && !info_.canceled) changed_.Wait(lock_);
  return info_.canceled ? kCanceled : 0;
}

int32_t Task::AwaitCancel() {
  while (!info_.canceled) changed_.Wait(lock_);
  return kCanceled;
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

// The engine tells nobody of its progress; it has to be asked.
int32_t Task::FollowDownload() {
  KroUpsrvUpdateProgressParams& progress = progress_[KRO_UPSRV_TASK_DOWNLOADING];
  while (info_.phase == KRO_UPSRV_TASK_DOWNLOADING && !info_.canceled) {
    if (const int32_t result = GetDownloadProgress(&progress)) return result;
    if (progress.progress == 1) return Leave(KRO_UPSRV_TASK_DOWNLOADING);
    changed_.WaitUntil(lock_, platform::After(kBetweenLooksAtDownload));
  }
  return info_.canceled ? kCanceled : 0;
}

int32_t Task::GetDownloadProgress(KroUpsrvUpdateProgressParams* progress) const {
  if (!info_.download) return kBadState;
  return ConvertProgress(DrebWrapper::GetProgress(info_.download->dreb_task_id), progress);
}

int32_t ConvertProgress(const KroDrebTaskProgress& transfer,
                        KroUpsrvUpdateProgressParams* progress) {
  const KroDrebTaskState state = oru::ProgressWord::State::Of(transfer.word);
  const KroDrebTaskRunState run_state = oru::ProgressWord::RunState::Of(transfer.word);
  float& share = progress->progress;
  if (transfer.total_length != 0) {
    share = static_cast<float>(transfer.total_transferred) / transfer.total_length;
  }
  if (state == KRO_DREB_TASK_STATE_STOPPED && transfer.error < 0) return transfer.error;
  if (state == KRO_DREB_TASK_STATE_FINISHED || run_state == DrebWrapper::kTransferred ||
      run_state == DrebWrapper::kComplete) {
    share = 1;
  } else if (state == KRO_DREB_TASK_STATE_WAITING &&
             (run_state == DrebWrapper::kNotBegun || run_state == DrebWrapper::kTransferring)) {
    share = 0;
  } else if (state == KRO_DREB_TASK_STATE_RUNNING && run_state == DrebWrapper::kTransferring) {
    share = std::min(share, 0.99f);
  }
  progress->remainingSeconds = transfer.total_rest_seconds;
  progress->downloadedBytes = transfer.total_transferred;
  progress->totalBytes = transfer.total_length;
  return 0;
}

}  // namespace kro::Updater::Update
