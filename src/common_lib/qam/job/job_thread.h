// A worker of a JobQueue.
#pragma once

#include "common_lib/qam/job/job_item.h"
#include "common_lib/qam/job/shared_ptr.h"
#include "common_lib/qam/thread/semaphore.h"
#include "common_lib/qam/thread/thread.h"

namespace qam::job {

class JobThread final : public thread::Thread {
 public:
  using Thread::Thread;
  // Waits for the work in hand.
  ~JobThread() override;

  bool IsIdle() const REQUIRES(job_lock) { return item_ == nullptr; }
  // Has an idle worker run `item`. The caller keeps the item until it has finished.
  void SetItem(const common::SharedPtr<JobItem>& item) REQUIRES(job_lock);

 private:
  void Run() override;
  JobItem* Item() const;

  thread::Semaphore wake_up_{"KroQamJobThread", 0};
  common::SharedPtr<JobItem> item_ GUARDED_BY(job_lock);
};

}  // namespace qam::job
