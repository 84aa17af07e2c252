// A download or upload that the transfer engine manages: its state, its progress and its runs.
// Everything else is in its stored parameters. The calls may be made from any thread.
//
// A run consists of one or more attempts, 100 ms apart, each with a new activity. What follows an
// attempt depends on the activity's result:
//
//   0 or more                  the task is finished
//   kStopQuietly, kCanceled    the task is stopped, without an error
//   kRunAnew                   another attempt follows
//   a failure that requeues    (OruAct::requeueOnError) the task waits for another run, after a
//                              pause. The pause doubles with each such failure in a row
//   any other failure          another attempt follows, as often as the first activity's retry
//                              count allows. After that, the task is stopped with the error. The
//                              count starts again when an attempt gets further than all before it.
//                              If the transfer has begun anew, because its source was replaced,
//                              only the attempts since then matter. In one run, this exception
//                              applies at most as often as the retry count says
//
// Some calls write to the task's stored parameters: setRunStatus, setSubType, SetAutoDelete,
// execute, Enqueue and Stop. A thread that has a reader or a transaction of the same task must not
// call these, because it would wait for itself forever.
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

// Called when a task is cancelled or its run state changes. The task's mutex is held during the
// call, so no call comes after RemoveListener has returned.
class IOruTaskListener {
 public:
  virtual ~IOruTaskListener() = default;
  virtual void TaskCancelled(const OruTask& task) = 0;
  virtual void TaskRunStateChanged(const OruTask& task) = 0;
};

class OruTask {
 public:
  // The values of a task that were read from its files.
  struct Stored {
    KroDrebTaskId id;
    KroDrebTaskParam word;         // without the bit for the error
    KroDrebTaskProgress progress;  // without its word
    OruTaskContentId content_id;   // empty if it has none
    bool auto_delete;
  };

  // Makes a task from its files, which stay unchanged. A task that was running when they were
  // written is now waiting. Returns kBadArgument for values that no task can have, or the reader's
  // error.
  static int32_t Restore(KroDrebTaskId id, std::shared_ptr<OruTask>* task);

  explicit OruTask(const Stored& stored);
  virtual ~OruTask() = default;

  KroDrebTaskId id() const { return id_; }
  const OruTaskContentId& content_id() const { return content_id_; }

  // Returns the task word (dreb/task_types/task_word.h). May be called under any lock.
  KroDrebTaskParam getParam() const;
  KroDrebTaskType getType() const { return TaskWord::Type::Of(getParam()); }
  KroDrebTaskSubType getSubType() const { return TaskWord::SubType::Of(getParam()); }
  KroDrebTaskState getState() const { return TaskWord::State::Of(getParam()); }
  KroDrebTaskRunState getRunStatus() const { return TaskWord::RunState::Of(getParam()); }
  int32_t getExtParam() const { return TaskWord::Extension::Of(getParam()); }
  void getProgress(KroDrebTaskProgress& progress) const;
  bool IsCanceled() const { return canceled_; }
  bool IsAutoDelete() const { return auto_delete_; }
  // Returns the number that, together with the task's type, decides which activity runs it.
  virtual int32_t getVariant() const = 0;

  // An activity calls this when its transfer begins. May be called under any lock.
  void transferStarted(const OruTaskProgressEx& sample);
  // An activity calls this whenever its transfer has made progress. May be called under any lock.
  void transferProgressed(const OruTaskProgressEx& sample);
  // Does nothing, since transferProgressed has already reported everything.
  void transferEnded(const OruTaskProgressEx&) {}

  // Stores the run state, then changes it and calls the listeners. After a failure it is unchanged.
  // Returns kParamNotFound if the task has no stored run state.
  int32_t setRunStatus(KroDrebTaskRunState run_state, KroDrebTaskRunState* before = nullptr);
  // Stores the sub type, and then changes it. After a failure it is unchanged.
  int32_t setSubType(KroDrebTaskSubType sub_type);
  // Sets and stores whether the task is deleted once it is finished. A play-while-installing task
  // is deleted once it is stopped and its game is gone. A failure changes nothing.
  int32_t SetAutoDelete(bool auto_delete);

  // If the task has already been cancelled, the listener's TaskCancelled is called immediately.
  void AddListener(IOruTaskListener* listener);
  void RemoveListener(IOruTaskListener* listener);

  // Cancels the task, which ends its current run. The task stays cancelled until Enqueue is called;
  // until then, any new run ends immediately. Returns kRefused after ProhibitCancel, unless the
  // transfer engine is shutting down.
  int32_t Cancel();
  // Makes Cancel refuse until AllowCancel, or until the run ends.
  void ProhibitCancel();
  void AllowCancel();

  // Runs the task on this thread. Returns 0 even if the run fails: the task's state shows the
  // outcome. Returns kRefused if the task is already running or finished.
  int32_t execute();

  // Returns when the task's pause after a failure ends. If there is no pause, that is a time in the
  // past.
  platform::Deadline getRestEnd() const;
  // Ends that pause, so that the task may run again immediately.
  void EndRest();

  // Makes the task wait for an executor. OruTaskManager::startDownloadTask calls this.
  int32_t Enqueue();
  // Cancels the task, and changes its state to stopped if it is waiting.
  // OruTaskManager::stopDownloadTask calls this.
  int32_t Stop();
  // Makes sure that a stopped task never runs again, because it is about to be deleted. Returns
  // false if it is waiting or running.
  bool Retire();
  // Ends the current run because the transfer engine ends. After the engine's next start, the task
  // waits for an executor again.
  void Interrupt();

 protected:
  uint32_t ended_runs() const { return ended_runs_; }

  // Guards the listeners of all kinds. It is also held while the task's state changes, so only one
  // thread at a time can change that.
  mutable base::RecursiveMutex mutex_;

 private:
  struct Outcome {
    KroDrebTaskState state;
    int32_t error = 0;
  };

  // Gets an activity from the task manager's factory. Returns null if the factory has none for this
  // task.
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
  std::atomic<bool> canceled_ = false;  // written under `mutex_`
  std::atomic<bool> interrupted_ = false;
  std::atomic<bool> auto_delete_;
  std::atomic<uint32_t> ended_runs_ = 0;

  // No other lock is taken under it.
  mutable base::Mutex status_mutex_;
  KroDrebTaskParam word_ GUARDED_BY(status_mutex_);
  KroDrebTaskProgress progress_ GUARDED_BY(status_mutex_);
  OruRestTime item_rest_ GUARDED_BY(status_mutex_);
  OruRestTime total_rest_ GUARDED_BY(status_mutex_);
  uint32_t rests_ GUARDED_BY(status_mutex_) = 0;  // how many pauses there were in a row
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
  // Returns KRO_DREB_TASK_SUB_TYPE_SAVE_DATA for save data, and otherwise a KroDrebUploadService.
  int32_t getVariant() const override {
    if (getSubType() == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) return getSubType();
    return getExtParam() < KRO_DREB_UPLOAD_SERVICE_COUNT ? getExtParam() : 0;
  }
};

}  // namespace oru
