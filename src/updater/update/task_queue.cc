#include "updater/update/task_queue.h"

#include <algorithm>

#include "system/kernel/error.h"

namespace kro::Updater::Update {

int32_t TaskQueue::StartWorker() {
  return kroKernelError(worker_.Start("kro::Updater::TWorker::Thread", [this] { Work(); },
                                      {.stack_size = 0x10000, .priority = 767}));
}

void TaskQueue::Shutdown() {
  {
    base::Lock hold(lock_);
    shutdown_ = true;
    if (!entries_.empty()) entries_.front().task.Cancel();
    changed_.NotifyAll();
  }
  worker_.Join();
}

int32_t TaskQueue::CreateTask(TaskInfo info) {
  base::Lock hold(lock_);
  entries_.emplace_back(last_id_ + 1, std::move(info));
  changed_.NotifyAll();
  return ++last_id_;
}

int32_t TaskQueue::CancelTask(int32_t id) {
  return WithTask(id, [](Task& task) {
    if (task.info().canceled) return kNoSuchTask;
    task.Cancel();
    return 0;
  });
}

int32_t TaskQueue::GetCurrentTask(TaskInfo* info) const {
  base::Lock hold(lock_);
  for (const Entry& entry : entries_) {
    *info = entry.task.info();
    if (!info->canceled) return entry.id;
  }
  *info = {};
  return kNoTask;
}

int32_t TaskQueue::GetNumOfTask() const {
  base::Lock hold(lock_);
  return static_cast<int32_t>(std::ranges::count_if(
      entries_, [](const Entry& entry) { return !entry.task.info().canceled; }));
}

bool TaskQueue::IsBusy() const {
  base::Lock hold(lock_);
  if (entries_.empty()) return false;
  const TaskPhase phase = entries_.front().task.info().phase;
  return phase == KRO_UPSRV_TASK_GETTING_METADATA || phase == KRO_UPSRV_TASK_IMAGE_WRITING;
}

void TaskQueue::Work() {
  base::Lock hold(lock_);
  for (;;) {
    while (entries_.empty() && !shutdown_) changed_.Wait(lock_);
    if (shutdown_) return;
    Task& task = entries_.front().task;
    {
      base::Unlock meanwhile(lock_);
      task.DoTask();
    }
    entries_.pop_front();
  }
}

}  // namespace kro::Updater::Update
