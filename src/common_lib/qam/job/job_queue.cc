#include "common_lib/qam/job/job_queue.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/mutex.h"
#include "platform/log.h"

namespace qam::job {

JobQueue::JobQueue(const char* name, const Option* option) : name_(name) {
  const Option chosen = option != nullptr ? *option : Option();
  while (workers_.size() < chosen.thread_count) {
    auto worker =
        std::make_unique<JobThread>(chosen.priority, chosen.stack_size, name, chosen.thread_option);
    if (worker->Start() != 0) break;
    workers_.push_back(std::move(worker));
  }
  const base::Lock hold(job_lock);
  queue_list.push_back(this);
}

JobQueue::~JobQueue() {
  WaitEmpty();
  const base::Lock hold(job_lock);
  queue_list.remove(this);
}

int32_t JobQueue::Enqueue(const common::SharedPtr<JobItem>& item) {
  const base::Lock hold(job_lock);
  if (item == nullptr || item->status_ != JobItem::Status::kIdle) return kErrorItemNotIdle;
  if (workers_.empty()) return kErrorNoWorker;
  items_.push_back(item);
  item->status_ = JobItem::Status::kWaiting;
  return 0;
}

JobThread* JobQueue::IdleWorker() const {
  for (const auto& worker : workers_) {
    if (worker->IsIdle()) return worker.get();
  }
  return nullptr;
}

void JobQueue::Check() {
  const base::Lock hold(job_lock);
  for (auto next = items_.begin(); next != items_.end();) {
    JobThread* const worker = IdleWorker();
    if (worker == nullptr) return;
    const common::SharedPtr<JobItem> item = *next;
    if (item->status_ == JobItem::Status::kRunning) {
      ++next;
    } else if (item->status_ == JobItem::Status::kWaiting && !item->IsCanceled()) {
      item->status_ = JobItem::Status::kRunning;
      worker->SetItem(item);
      ++next;
    } else {
      items_.erase(next);
      item->status_ = JobItem::Status::kFinished;
      item->Finish(item->result_);
      next = items_.begin();  // Finish may have changed the list and called Check
    }
  }
}

void JobQueue::CheckAllQueues() {
  const base::Lock hold(job_lock);
  for (JobQueue* queue : queue_list) queue->Check();
}

void JobQueue::WaitEmpty() {
  for (Check(); NumItems() != 0; Check()) thread::Sleep(10);
}

int32_t JobQueue::NumItems() const {
  const base::Lock hold(job_lock);
  return static_cast<int32_t>(items_.size());
}

int32_t JobQueue::NumQueues() {
  const base::Lock hold(job_lock);
  return static_cast<int32_t>(queue_list.size()) - (default_queue != nullptr ? 1 : 0);
}

void JobQueue::CancelAllItems() {
  const base::Lock hold(job_lock);
  for (const auto& item : items_) item->Cancel();
}

void JobQueue::ChangePriority(int32_t priority) {
  for (const auto& worker : workers_) worker->ChangePriority(priority);
}

void JobQueue::Init(const Option* option) {
  delete default_queue.exchange(new JobQueue("KroQamJobDefault", option));
}

int32_t JobQueue::Exit() {
  delete default_queue.exchange(nullptr);
  return 0;
}

void JobQueue::DumpInfo() const {
  const base::Lock hold(job_lock);
  platform::Log("queue [%s]:\n", name_.c_str());
  for (const auto& item : items_) item->DumpInfo();
}

void JobQueue::DumpInfoAllQueues() {
  const base::Lock hold(job_lock);
  platform::Log("----\n");
  for (const JobQueue* queue : queue_list) queue->DumpInfo();
  platform::Log("----\n");
}

}  // namespace qam::job
