/*
 * Hands job items to a worker thread: SetItem stores an item and releases the semaphore. Run then
 * wakes, runs the item without job_lock and records the result under it.
 */
#include "common_lib/qam/job/job_thread.h"

#include "base/mutex.h"

namespace qam::job {

JobThread::~JobThread() {
  Cancel();
  // Without this, Join would wait forever for a Run that sleeps.
  wake_up_.Release();
  Join();
}

void JobThread::SetItem(const common::SharedPtr<JobItem>& item) {
  item_ = item;
  wake_up_.Release();
}

JobItem* JobThread::Item() const {
  const base::Lock hold(job_lock);
  return item_.get();
}

void JobThread::Run() {
  while (!IsCanceled()) {
    wake_up_.Acquire();
    JobItem* const item = Item();
    if (item == nullptr) continue;
    const int32_t result = item->Run();

    const base::Lock hold(job_lock);
    item->result_ = result;
    item->status_ = JobItem::Status::kFinished;
    item_.reset();
  }
}

}  // namespace qam::job
