// A piece of work for a JobQueue. A subclass does the work in Run, and whatever has to follow in
// Finish.
//
// An item is idle until it is put into a queue. There it waits for a worker thread, runs, and is
// finished. It can't be put into a queue again.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "base/thread_annotations.h"
#include "common_lib/qam/job/job_lock.h"

namespace qam::job {

class JobItem {
 public:
  struct Option;  // there are no options yet

  explicit JobItem(const char* name, const Option* option = nullptr);
  virtual ~JobItem() = default;
  JobItem(const JobItem&) = delete;
  JobItem& operator=(const JobItem&) = delete;

  // Cancels the item. If it is still waiting for a worker, Run is never called, but Finish is. If
  // it is already running, Run has to check IsCanceled from time to time, and return.
  //
  // JobQueue::CancelAllItems calls this while it holds the lock that all queues share. A subclass
  // that overrides Cancel may put items into queues there, but must not call JobQueue::Check.
  virtual void Cancel();
  bool IsCanceled() const;

  // Does the work. A worker thread of the queue calls this.
  virtual int32_t Run() = 0;

  // Does whatever has to follow the work. `result` is what Run has returned, or 0 if Run wasn't
  // called because the item was cancelled.
  //
  // JobQueue::Check calls this on its caller's thread, while it holds the lock that all queues
  // share. Finish must therefore not wait for another item. It may use any queue, but not destroy
  // it.
  virtual void Finish(int32_t result) = 0;

  // Prints the name and the first letter of the status: "w" waiting, "r" running, "f" finished, "-"
  // idle.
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
