// A transfer that the engine holds: its state and progress, and its runs. All else is in its stored
// parameters. The calls may be made from any thread.
//
// A run makes one attempt or several, 100 ms apart, and each with a fresh activity. What comes next
// depends on the activity's result:
//
//   0 or more                  the task is finished
//   kStopQuietly, kCanceled    the task is stopped, without an error
//   kRunAnew                   another attempt follows
//   a failure that requeues    (OruAct::requeueOnError) the task waits for another run, and rests
//                              first. Each such failure in a row doubles the rest
//   any other failure          another attempt follows, as often as the first activity's retry
//                              count allows. Then the task is stopped with that error. The count
//                              begins anew when an attempt gets further than all before it
//
// Some calls write to the task's stored parameters: setRunStatus, setSubType, SetAutoDelete,
// execute, Enqueue and Stop. A thread that has a reader or a transaction of the same task must not
// call these: it would wait for itself.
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

// Hears what happens to a task. It is called under the task's mutex, so no call comes after
// RemoveListener has returned.
class IOruTaskListener {
 public:
  virtual ~IOruTaskListener() = default;
  virtual void TaskCancelled(const OruTask& task) = 0;
  virtual void TaskRunStateChanged(const OruTask& task) = 0;
};

class OruTask {
 public:
  // What a task's files say about it.
  struct Stored {
    KroDrebTaskId id;
    KroDrebTaskParam word;         // without the bit for the error
    KroDrebTaskProgress progress;  // without its word
    OruTaskContentId content_id;   // empty if it has none
    bool auto_delete;
  };

  // Makes a task from its files. A task that was running when they were written waits now. Returns
  // kBadArgument for values that no task can have, or the reader's failure. Writes nothing.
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
  // Returns the number that, within the task's type, decides which activity runs it.
  virtual int32_t getVariant() const = 0;

  // An activity calls this when its transfer begins. May be called under any lock.
  void transferStarted(const OruTaskProgressEx& sample);
  // An activity calls this whenever its transfer has got further. May be called under any lock.
  void transferProgressed(const OruTaskProgressEx& sample);
  // Does nothing: transferProgressed has told all before.
  void transferEnded(const OruTaskProgressEx&) {}

  // Stores the run state, then changes it and tells the listeners. After a failure it is as it was.
  // Returns kParamNotFound if the task has no stored run state.
  int32_t setRunStatus(KroDrebTaskRunState run_state, KroDrebTaskRunState* before = nullptr);
  // Stores the sub type, and then changes it. After a failure it is as it was.
  int32_t setSubType(KroDrebTaskSubType sub_type);
  // Stores whether the task is deleted once it is finished. After a failure that is as it was.
  int32_t SetAutoDelete(bool auto_delete);

  // If the task is cancelled already, the listener is told so at once.
  void AddListener(IOruTaskListener* listener);
  void RemoveListener(IOruTaskListener* listener);

  // Ends the run that is under way. The task stays cancelled until Enqueue, so a run that begins
  // before that ends at once. Returns kRefused after ProhibitCancel, unless the engine shuts down.
  int32_t Cancel();
  // Makes Cancel refuse until AllowCancel, or until the run ends.
  void ProhibitCancel();
  void AllowCancel();

  // Runs the task on this thread. Returns 0 whatever has come of it: the task's state tells that.
  // Returns kRefused if another run is under way.
  int32_t execute();

  // Returns when a task that rests after a failure may run again. For any other task that is a time
  // in the past.
  platform::Deadline getRestEnd() const;
  // Lets the task run again at once.
  void EndRest();

  // Makes the task wait for an executor. OruTaskManager::startDownloadTask calls this.
  int32_t Enqueue();
  // Cancels the task, and stops it if it waits. OruTaskManager::stopDownloadTask calls this.
  int32_t Stop();
  // Ends the run because the engine ends. The task waits again when the engine is started next.
  void Interrupt();

 protected:
  uint32_t ended_runs() const { return ended_runs_; }

  // Guards the listeners of all kinds. Whoever changes the task's state holds it too, so changes
  // come one at a time.
  mutable base::RecursiveMutex mutex_;

 private:
  struct Outcome {
    KroDrebTaskState state;
    int32_t error = 0;
  };

  // Gets an activity from the task manager's factory. Returns null if that has none for this task.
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
  uint32_t rests_ GUARDED_BY(status_mutex_) = 0;  // how many rests there were in a row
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
