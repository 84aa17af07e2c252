// A worker thread of a JobQueue. It sleeps until the queue gives it an item, and runs one item at a
// time.
#pragma once

#include "common_lib/qam/job/job_item.h"
#include "common_lib/qam/job/shared_ptr.h"
#include "common_lib/qam/thread/semaphore.h"
#include "common_lib/qam/thread/thread.h"

namespace qam::job {

class JobThread final : public thread::Thread {
 public:
  using Thread::Thread;
  // Waits until the current item has run, and ends the thread.
  ~JobThread() override;

  bool IsIdle() const REQUIRES(job_lock) { return item_ == nullptr; }
  // Runs `item` on this thread, which must be idle. The queue keeps the item until it has run.
  void SetItem(const common::SharedPtr<JobItem>& item) REQUIRES(job_lock);

 private:
  void Run() override;
  // Returns the item that the queue has given to this thread, or null.
  JobItem* Item() const;

  thread::Semaphore wake_up_{"KroQamJobThread", 0};
  common::SharedPtr<JobItem> item_ GUARDED_BY(job_lock);
};

}  // namespace qam::job
