// A system update on its way from the download to the reboot.
//
// A task goes through the phases of KroUpsrvUpdateTaskState in the order of their numbers. From any
// of them it can change directly to the last, "fatal error". But only the main system moves tasks
// through their phases. In this process a task stays in the phase in which it was found at the
// start, until it is cancelled.
//
// Any thread may use a task.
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

// Who has asked for the update. kRestore is a task that was found at the start.
enum class TaskRequester : int32_t { kNobody = 0, kDoUpdate = 3, kRestore = 5 };

struct TaskInfo {
  TaskPhase phase = KRO_UPSRV_TASK_CREATED;
  TaskRequester requester = TaskRequester::kNobody;
  int32_t error_code = 0;
  bool canceled = false;
  std::optional<DownloadTask> download = {};
};

class Task {
 public:
  explicit Task(TaskInfo info) : info_(std::move(info)) {}

  TaskInfo info() const;
  void SetRequester(TaskRequester requester);
  void SetDownloadTask(const DownloadTask& download);

  // Moves the task from the phase "created" to "started". Returns kBadState in any other phase and
  // for a task without a download, and kCanceled if the task is cancelled.
  int32_t Start();
  // Moves the task from the phase "waiting for update" to the next. Returns kBadState in any other
  // phase, and kCanceled if the task is cancelled.
  int32_t DoUpdate();
  void Cancel();

  // Waits until the task is cancelled, and returns kCanceled. The queue's worker does nothing else
  // with a task.
  int32_t DoTask();

  // Reads the progress of the current phase. Only the phase "downloading" counts bytes.
  int32_t GetProgress(KroUpsrvUpdateProgressParams* progress) const;
  // Reads the progress of the given phase. Writes nothing for "image writing".
  int32_t GetProgress(TaskPhase phase, KroUpsrvUpdateProgressParams* progress) const;

  // ---- Nothing in this process calls these functions. They are in task_phases.cc

  // Changes to the next phase or to "fatal error". Returns kBadArgument for any other phase.
  int32_t ChangePhase(TaskPhase next);
  // Does the work of a phase; in some phases, that means waiting until the phase is over. Returns
  // kCanceled if the task is cancelled, and kRefused for an unknown phase.
  int32_t Process(TaskPhase phase);

 private:
  static bool IsPhase(TaskPhase phase) {
    return phase >= KRO_UPSRV_TASK_CREATED && phase <= KRO_UPSRV_TASK_FATAL_ERROR;
  }
  int32_t Leave(TaskPhase phase) REQUIRES(lock_);
  void Enter(TaskPhase phase) REQUIRES(lock_);
  int32_t AwaitCancel() REQUIRES(lock_);
  int32_t GetDownloadProgress(KroUpsrvUpdateProgressParams* progress) const REQUIRES(lock_);
  int32_t AwaitEndOf(TaskPhase phase) REQUIRES(lock_);
  int32_t Register() REQUIRES(lock_);
  int32_t FollowDownload() REQUIRES(lock_);

  mutable base::Mutex lock_;
  platform::Condition changed_;
  TaskInfo info_ GUARDED_BY(lock_);
  std::array<KroUpsrvUpdateProgressParams, KRO_UPSRV_TASK_FATAL_ERROR + 1> progress_
      GUARDED_BY(lock_) = {};
};

// Converts the transfer engine's progress to the updater's. Returns the error that has stopped the
// transfer, or 0.
int32_t ConvertProgress(const KroDrebTaskProgress& transfer,
                        KroUpsrvUpdateProgressParams* progress);

}  // namespace kro::Updater::Update
