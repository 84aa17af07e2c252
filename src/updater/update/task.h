// One system update on its way, from its download to the reboot.
//
// The phases follow each other in the order of their numbers, and any may end in the last. In this
// process nobody drives a task through them: it stays as it was restored. Safe from any thread.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "base/mutex.h"
#include "platform/wait.h"
#include "updater/update/download_task.h"

enum KroUpsrvUpdateTaskState : int32_t {
  KRO_UPSRV_TASK_CREATED = 0,
  KRO_UPSRV_TASK_STARTED = 1,
  KRO_UPSRV_TASK_DOWNLOADING = 2,
  KRO_UPSRV_TASK_GETTING_METADATA = 3,
  KRO_UPSRV_TASK_IMAGE_WRITING = 4,
  KRO_UPSRV_TASK_WAITING_FOR_EULA = 5,
  KRO_UPSRV_TASK_WAITING_FOR_UPDATE = 6,
  KRO_UPSRV_TASK_CHANGING_UPDATE_MODE = 7,
  KRO_UPSRV_TASK_WAITING_FOR_REBOOT = 8,
  KRO_UPSRV_TASK_FATAL_ERROR = 9,
};

struct KroUpsrvUpdateProgressParams {
  float progress;  // 0 to 1
  uint32_t remainingSeconds;
  uint64_t downloadedBytes;
  uint64_t totalBytes;
};

namespace kro::Updater::Update {

using TaskPhase = KroUpsrvUpdateTaskState;

// Who has asked for the update.
enum class TaskRequester : int32_t { kNobody = 0, kDoUpdate = 3, kRestore = 5 };

struct TaskInfo {
  TaskPhase phase = KRO_UPSRV_TASK_CREATED;
  TaskRequester requester = TaskRequester::kNobody;
  int32_t error_code = 0;
  bool canceled = false;
  std::optional<DownloadTask> download = {};
};

// What has a result gives kCanceled once the task is cancelled, and kBadState in the wrong phase or
// without the download that it needs.
class Task {
 public:
  explicit Task(TaskInfo info) : info_(std::move(info)) {}

  TaskInfo info() const;
  void SetRequester(TaskRequester requester);
  void SetDownloadTask(const DownloadTask& download);

  // These lead out of the phases "created" and "waiting for update".
  int32_t Start();
  int32_t DoUpdate();
  // To the next phase or the last; kBadArgument for any other.
  int32_t ChangePhase(TaskPhase next);
  void Cancel();

  // What the queue's worker does with a task: it waits for the cancel.
  int32_t DoTask();
  // The work of one phase, which may wait for that phase to end. kRefused for an unknown one.
  int32_t Process(TaskPhase phase);

  // Of the phase that the task is in. Only a download has counts of bytes.
  int32_t GetProgress(KroUpsrvUpdateProgressParams* progress) const;
  // As far as a phase has come. Nothing is written for "image writing".
  int32_t GetProgress(TaskPhase phase, KroUpsrvUpdateProgressParams* progress) const;

 private:
  int32_t Leave(TaskPhase phase) REQUIRES(lock_);
  void Enter(TaskPhase phase) REQUIRES(lock_);
  int32_t AwaitEndOf(TaskPhase phase) REQUIRES(lock_);
  int32_t AwaitCancel() REQUIRES(lock_);
  int32_t Register() REQUIRES(lock_);
  int32_t FollowDownload() REQUIRES(lock_);
  int32_t GetDownloadProgress(KroUpsrvUpdateProgressParams* progress) const REQUIRES(lock_);

  mutable base::Mutex lock_;
  platform::Condition changed_;
  TaskInfo info_ GUARDED_BY(lock_);
  std::array<KroUpsrvUpdateProgressParams, KRO_UPSRV_TASK_FATAL_ERROR + 1> progress_
      GUARDED_BY(lock_) = {};
};

// The engine's progress as the updater tells it; or the error that has stopped the transfer.
int32_t ConvertProgress(const KroDrebTaskProgress& transfer,
                        KroUpsrvUpdateProgressParams* progress);

}  // namespace kro::Updater::Update
