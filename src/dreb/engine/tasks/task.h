// A transfer that the engine holds: what is known of it without the disk, and its runs. All else is
// in its stored parameters. Safe from any thread.
//
// A run makes a fresh activity for each attempt, and acts on its result:
//
//   0 or more                        finished
//   kStopQuietly, kCanceled          stopped, without an error
//   kRunAnew                         another attempt
//   a failure, requeueOnError        waiting again; the next run begins after a rest, which is
//   twice
//                                    as long after each such failure in a row
//   any other failure                another attempt while the first activity's retry count lasts;
//                                    then stopped with that error. The count begins anew whenever
//                                    an attempt has brought the transfer further than those before
//
// Attempts are 100 ms apart. What writes to the task's parameters here must not be
// called while the thread has a reader or a transaction of that task.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "base/mutex.h"
#include "dreb/base/heap.h"
#include "dreb/base/rest_time.h"
#include "dreb/task_types/content_id.h"
#include "dreb/task_types/records.h"
#include "dreb/task_types/task_progress.h"
#include "dreb/task_types/task_word.h"
#include "platform/clock.h"

namespace oru {

class OruAct;
class OruTask;

// Called under the task's mutex, so not once it has been removed.
class IOruTaskListener {
 public:
  virtual ~IOruTaskListener() = default;
  virtual void TaskCancelled(const OruTask& task) = 0;
  virtual void TaskRunStateChanged(const OruTask& task) = 0;
};

class OruTask {
 public:
  // What the files say of a task.
  struct Stored {
    KroDrebTaskId id;
    KroDrebTaskParam word;         // without the bit for the error
    KroDrebTaskProgress progress;  // without its word
    OruTaskContentId content_id;   // empty if it has none
    bool auto_delete;
  };

  // Makes the class of its type. A task that was running comes back waiting. kBadArgument for
  // values that no task can have, or the reader's failure. Writes nothing.
  static int32_t Restore(KroDrebTaskId id, std::shared_ptr<OruTask>* task);

  explicit OruTask(const Stored& stored);
  virtual ~OruTask() = default;

  KroDrebTaskId id() const { return id_; }
  const OruTaskContentId& content_id() const { return content_id_; }

  // These and the three notices of a transfer may be called under any lock.
  KroDrebTaskParam getParam() const;
  KroDrebTaskType getType() const { return TaskWord::Type::Of(getParam()); }
  KroDrebTaskSubType getSubType() const { return TaskWord::SubType::Of(getParam()); }
  KroDrebTaskState getState() const { return TaskWord::State::Of(getParam()); }
  KroDrebTaskRunState getRunStatus() const { return TaskWord::RunState::Of(getParam()); }
  int32_t getExtParam() const { return TaskWord::Extension::Of(getParam()); }
  void getProgress(KroDrebTaskProgress& progress) const;
  bool IsCanceled() const { return canceled_; }
  bool IsAutoDelete() const { return auto_delete_; }
  // Which of its type's activities runs it.
  virtual int32_t getVariant() const = 0;

  void transferStarted(const OruTaskProgressEx& sample);
  void transferProgressed(const OruTaskProgressEx& sample);
  void transferEnded(const OruTaskProgressEx&) {}

  // What can't be stored doesn't change. A task without a stored run state gives kParamNotFound.
  int32_t setRunStatus(KroDrebTaskRunState run_state, KroDrebTaskRunState* before = nullptr);
  int32_t setSubType(KroDrebTaskSubType sub_type);
  int32_t SetAutoDelete(bool auto_delete);

  // One that comes after the cancel is told of it at once.
  void AddListener(IOruTaskListener* listener);
  void RemoveListener(IOruTaskListener* listener);

  // Ends the run, or else the next one, and holds until Enqueue. kRefused while it is prohibited,
  // unless the engine shuts down.
  int32_t Cancel();
  void ProhibitCancel();
  void AllowCancel();

  // One run, on this thread; how it ended shows in the state. kRefused while another is under way.
  int32_t execute();

  // When a task that waits after a failure may run again. It is in the past for any other.
  platform::Deadline getRestEnd() const;
  // Lets the task run again at once.
  void EndRest();

  // For the manager, whose start and stop these are.
  int32_t Enqueue();
  int32_t Stop();
  // Ends the run because the engine ends; the task is waiting at the next start.
  void Interrupt();

 protected:
  uint32_t ended_runs() const { return ended_runs_; }

  // A listener may add and remove listeners meanwhile, also itself.
  static void TellEach(const auto& listeners, auto notice, const auto&... arguments) {
    for (auto next = listeners.begin(); next != listeners.end();) {
      auto* const listener = *next;
      (listener->*notice)(arguments...);
      next = listeners.upper_bound(listener);
    }
  }

  // Guards listeners of all kinds, and makes changes of the state one at a time.
  mutable base::RecursiveMutex mutex_;

 private:
  struct Outcome {
    KroDrebTaskState state;
    int32_t error = 0;
  };

  // Asks the manager's factory. Null if that has none for this task.
  std::unique_ptr<OruAct> createNewActor();
  Outcome MakeAttempts();
  uint64_t TotalTransferred() const;
  Outcome Conclude(Outcome outcome);
  void Rest();
  template <typename Field>
  void SetField(auto value) {
    base::Lock hold(status_mutex_);
    Field::Set(&word_, value);
  }
  int32_t SetState(Outcome outcome) REQUIRES(mutex_);
  void Tell(void (IOruTaskListener::*notice)(const OruTask&)) REQUIRES(mutex_);
  void ForgetRestTimes();
  void CopyCounts(const OruTaskProgressEx& sample) REQUIRES(status_mutex_);

  const KroDrebTaskId id_;
  const OruTaskContentId content_id_;

  oruset<IOruTaskListener*> listeners_ GUARDED_BY(mutex_);
  bool cancel_allowed_ GUARDED_BY(mutex_) = true;
  bool enqueue_after_run_ GUARDED_BY(mutex_) = false;
  // Written under `mutex_`.
  std::atomic<bool> canceled_ = false;
  std::atomic<bool> interrupted_ = false;
  std::atomic<bool> auto_delete_;
  std::atomic<uint32_t> ended_runs_ = 0;

  // No other lock is taken under it.
  mutable base::Mutex status_mutex_;
  KroDrebTaskParam word_ GUARDED_BY(status_mutex_);
  KroDrebTaskProgress progress_ GUARDED_BY(status_mutex_);
  OruRestTime item_rest_ GUARDED_BY(status_mutex_);
  OruRestTime total_rest_ GUARDED_BY(status_mutex_);
  uint32_t rests_ GUARDED_BY(status_mutex_) = 0;  // in a row
  platform::Deadline rest_end_ GUARDED_BY(status_mutex_);
};

class OruTaskDownload : public OruTask {
 public:
  using OruTask::OruTask;
  int32_t getVariant() const override { return getSubType(); }
};

class OruTaskUpload : public OruTask {
 public:
  using OruTask::OruTask;
  // KRO_DREB_TASK_SUB_TYPE_SAVE_DATA, or a KroDrebUploadService.
  int32_t getVariant() const override {
    if (getSubType() == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) return getSubType();
    return getExtParam() < KRO_DREB_UPLOAD_SERVICE_COUNT ? getExtParam() : 0;
  }
};

}  // namespace oru
