// An activity: one attempt to carry out a task. An executor's thread creates, executes and deletes
// it. Other threads only cancel it. tasks/task.h explains what happens after each result. The core
// process creates no activities.
#pragma once

#include <atomic>
#include <cstdint>
#include <type_traits>

#include "dreb/base/cancel.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/engine/tasks/task.h"
#include "dreb/task_types/stored_values.h"

namespace oru {

// An activity's cancel token, which it passes to its readers and requests.
class OruActCancel : public OruCancel {
 public:
  bool IsCanceled() const override { return canceled_; }
  // Sets the flag, and then ends the request or the read that blocks on this token.
  void cancel() {
    canceled_ = true;
    Cancel();
  }

 private:
  std::atomic<bool> canceled_ = false;
};

class OruAct : public OruHeapObj, private IOruTaskListener {
 public:
  explicit OruAct(OruTask& task) : task_(task) {}

  // Carries the activity out: preProcess, then mainProcess unless that has failed, and postProcess
  // in any case. Returns 0 or the first failure. If mainProcess fails after a cancel, the result is
  // kCanceled, whatever error it has returned. A step that runs out of memory fails with kNoMemory.
  //
  // The activity can only be cancelled through its task while execute() runs, and never during
  // construction or destruction. If the task has been cancelled already, the activity is cancelled
  // before preProcess.
  int32_t execute();
  // Cancels the token, and then calls onCancelled.
  void cancel();

  // Returns how many more attempts the task gets after a failure that doesn't send it back to its
  // queue.
  virtual int32_t getRetryCount() { return 0; }
  // Returns whether a failure sends the task back to its queue. Otherwise the failure uses up a
  // retry.
  bool requeueOnError() const { return requeue_on_error_; }

  // Stores the task's run state. If that fails, the activity's failure uses up a retry.
  int32_t setRunState(KroDrebTaskRunState run_state) {
    return noRequeue(task_.setRunStatus(run_state));
  }
  void transferStarted(const OruTaskProgressEx& sample) { task_.transferStarted(sample); }
  void transferProgressed(const OruTaskProgressEx& sample) { task_.transferProgressed(sample); }
  void transferEnded(const OruTaskProgressEx& sample) { task_.transferEnded(sample); }

  // Reads one of the task's stored values, of any type that dreb/base/param supports. A number may
  // have been stored in 4 or 8 bytes. May be called from any thread.
  int32_t getValue(OruParamKey key, auto& value) const {
    return StoredValues(task_.id()).Read(key, value);
  }
  // Reads one of the task's stored values. If there is no such value, stores `if_missing` and
  // returns 0.
  template <typename T>
  int32_t getValue(OruParamKey key, T& value, std::type_identity_t<T> if_missing) const {
    const int32_t result = getValue(key, value);
    if (result != kParamNotFound) return result;
    value = if_missing;
    return 0;
  }
  // Reads a text and checks that it is a content id. Returns kBadArgument if it isn't.
  int32_t getValue(OruParamKey key, OruTaskContentId& id) const;
  int32_t setValue(OruParamKey key, const auto& value) const {
    return OruParamTransaction::set(task_.id(), key, value);
  }
  int32_t setValue(OruParamKey key, const OruTaskContentId& id) const {
    return setValue(key, id.text());
  }

  // Makes the query that a request to the content delivery network carries:
  // "?downloadId=...&serverIpAddr=...", and then the description that was stored with the task. It
  // is empty if the source isn't on the web. The call looks up the host's address. If getCdnQuery
  // fails, only the description is missing, and the query can still be used.
  int32_t getCdnQuery(const orustring& url, orustring& query) const;
  // Makes the same kind of query as getCdnQuery, but with the description of a patch.
  int32_t getCdnQueryGamePatch(const orustring& url, orustring& query) const;

 protected:
  virtual int32_t preProcess() { return 0; }
  virtual int32_t mainProcess() = 0;
  virtual void postProcess() {}
  // Called after `cancel_` is set, on the thread that cancels the task and under the task's mutex.
  virtual void onCancelled() {}

  // Returns `result`. If that is a failure, the task won't go back to its queue: the failure uses
  // up a retry.
  int32_t noRequeue(int32_t result) {
    if (result < 0) requeue_on_error_ = false;
    return result;
  }

  OruTask& task_;
  OruActCancel cancel_;

 private:
  void TaskCancelled(const OruTask&) override;
  void TaskRunStateChanged(const OruTask&) override {}

  bool requeue_on_error_ = true;
};

}  // namespace oru
