// An activity: one attempt to carry a task through. It is made, executed and deleted on one
// executor's thread; only a cancel comes from others. What becomes of its result: task.h.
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

class OruActCancel : public OruCancel {
 public:
  bool IsCanceled() const override { return canceled_; }
  bool isCancelled() const { return canceled_; }
  // Also breaks what blocks on the token.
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

  // The three steps; the last always, the second unless the first failed. One that runs out of
  // memory fails with kNoMemory, which counts against the retries if there are any. A failure of
  // the second is kCanceled after a cancel, its success 0. The activity hears its task only during
  // this call, so it is whole whenever it does; an earlier cancel arrives before the first step.
  int32_t execute();
  void cancel();

  virtual int32_t getRetryCount() { return 0; }
  bool requeueOnError() const { return requeue_on_error_; }

  // A failure counts against the retries.
  int32_t setRunState(KroDrebTaskRunState run_state) {
    return NoRequeue(task_.setRunStatus(run_state));
  }
  void transferStarted(const OruTaskProgressEx& sample) { task_.transferStarted(sample); }
  void transferProgressed(const OruTaskProgressEx& sample) { task_.transferProgressed(sample); }
  void transferEnded(const OruTaskProgressEx& sample) { task_.transferEnded(sample); }

  // One of the task's stored values, of any type that dreb/base/param knows; a number may have been
  // stored in 4 or 8 bytes. From any thread.
  int32_t getValue(OruParamKey key, auto& value) const {
    return StoredValues(task_.id()).Read(key, value);
  }
  template <typename T>
  int32_t getValue(OruParamKey key, T& value, std::type_identity_t<T> if_missing) const {
    const int32_t result = getValue(key, value);
    if (result != kParamNotFound) return result;
    value = if_missing;
    return 0;
  }
  int32_t getValue(OruParamKey key, OruTaskContentId& id) const;
  int32_t setValue(OruParamKey key, const auto& value) const {
    return OruParamTransaction::set(task_.id(), key, value);
  }
  int32_t setValue(OruParamKey key, const OruTaskContentId& id) const {
    return setValue(key, id.text());
  }

  // "?downloadId=...&serverIpAddr=..." and the part that describes the download: the stored one, or
  // a patch's. Empty for a source that is not on the web. Looks the host up. The result is that of
  // the last part; the query can be used without it.
  int32_t getCdnQuery(const orustring& url, orustring& query) const;
  int32_t getCdnQueryGamePatch(const orustring& url, orustring& query) const;

 protected:
  virtual int32_t preProcess() { return 0; }
  virtual int32_t mainProcess() = 0;
  virtual void postProcess() {}
  // On the thread that cancels, under the task's mutex, after `cancel_` is set.
  virtual void onCancelled() {}

  // Passes `result` on; if it is a failure, it counts against the retries.
  int32_t NoRequeue(int32_t result) {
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
