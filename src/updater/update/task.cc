#include "updater/update/task.h"

#include <algorithm>

#include "dreb/task_types/task_word.h"
#include "updater/events/updater_error.h"
#include "updater/update/dreb_wrapper.h"

namespace kro::Updater::Update {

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

void Task::Cancel() {
  base::Lock hold(lock_);
  info_.canceled = true;
  changed_.NotifyAll();
}

int32_t Task::DoTask() {
  base::Lock hold(lock_);
  return AwaitCancel();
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

int32_t Task::AwaitCancel() {
  while (!info_.canceled) changed_.Wait(lock_);
  return kCanceled;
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
