// A piece of work for a JobQueue. A subclass says what is to be done and what follows.
//
//   idle (constructed) -> waiting (enqueued) -> running -> finished
//
// An item goes through a queue once.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "base/thread_annotations.h"
#include "common_lib/qam/job/job_lock.h"

namespace qam::job {

class JobItem {
 public:
  struct Option;  // there are none yet

  explicit JobItem(const char* name, const Option* option = nullptr);
  virtual ~JobItem() = default;
  JobItem(const JobItem&) = delete;
  JobItem& operator=(const JobItem&) = delete;

  // An item that is cancelled while it waits is finished without Run. One that runs already looks
  // at IsCanceled itself. A queue calls this with all queues locked; an override may add items but
  // not call Check.
  virtual void Cancel();
  bool IsCanceled() const;

  // The work, on a worker thread.
  virtual int32_t Run() = 0;

  // What follows the work, on the thread that calls the queue's Check. `result` is what Run
  // returned, or 0 without Run. All queues are locked meanwhile, so it must not wait for another
  // item; it may use any queue that it does not destroy.
  virtual void Finish(int32_t result) = 0;

  // Prints the name and the first letter of the status.
  void DumpInfo() const;

 private:
  friend class JobQueue;
  friend class JobThread;
  enum class Status { kIdle, kWaiting, kRunning, kFinished };

  const std::string name_;
  Status status_ GUARDED_BY(job_lock) = Status::kIdle;
  int32_t result_ GUARDED_BY(job_lock) = 0;
  std::atomic<bool> canceled_ = false;
};

}  // namespace qam::job
