// The task manager's threads, and the choice of the task that each runs next.
#include <algorithm>

#include "dreb/base/ut.h"
#include "dreb/engine/act.h"
#include "dreb/engine/tasks/task_manager.h"

namespace oru {
namespace {

constexpr struct {
  KroDrebTaskType type;
  size_t count;
} kFirstExecutors[] = {{KRO_DREB_TASK_TYPE_UPLOAD, 1},
                       {KRO_DREB_TASK_TYPE_DOWNLOAD, 5},
                       {KRO_DREB_TASK_TYPE_FENNOX, 1}};

}  // namespace

void OruTaskManager::SetActivityFactory(ActivityFactory factory) {
  base::Lock hold(mutex_);
  factory_.swap(factory);
}

std::unique_ptr<OruAct> OruTaskManager::CreateActivity(OruTask& task) const {
  ActivityFactory factory;
  {
    base::Lock hold(mutex_);
    factory = factory_;
  }
  return factory ? factory(task) : nullptr;
}

int32_t OruTaskManager::StartExecutors() {
  // Deletes tasks that were finished, but not yet deleted, when the process ended.
  ForEach([this](OruTask& task) { DeleteIfDone(task); });
  base::Lock hold(mutex_);
  if (stopped_ || !factory_) return kNotInitialized;
  if (started_) return kAlreadyInitialized;
  for (const auto& [type, count] : kFirstExecutors) {
    while (executor_counts_[type] < count) {
      if (const int32_t error = AddExecutor(type); error < 0) return error;
    }
  }
  started_ = true;
  return 0;
}

int32_t OruTaskManager::AddExecutor(KroDrebTaskType type) {
  platform::Thread& executor = executors_.emplace_back();
  if (executor.Start("KroDrebWorkerThread", [this, type] { Execute(type); }) != 0) {
    executors_.pop_back();
    return kFailed;
  }
  ++executor_counts_[type];
  return 0;
}

void OruTaskManager::StopExecutors() {
  std::list<platform::Thread> executors;
  {
    base::Lock hold(mutex_);
    stopped_ = true;
    executors.swap(executors_);
    changed_.NotifyAll();
  }
  ForEach([](OruTask& task) { task.Interrupt(); });
  for (platform::Thread& executor : executors) executor.Join();
}

bool OruTaskManager::HasExecutors() const {
  base::Lock hold(mutex_);
  return started_ && !stopped_;
}

void OruTaskManager::Execute(KroDrebTaskType type) {
  while (const std::shared_ptr<OruTask> task = Fetch(type)) {
    task->execute();
    WithEntry(task->id(), [](Entry& entry) {
      entry.fetched = false;
      return 0;
    });
    DeleteIfDone(*task);
  }
}

// Waits until a task of that type may run, and marks it as taken. If there are several, it takes
// the one whose last run is longest ago, so a task that keeps coming back can't keep the others
// from running. Returns null when the engine ends.
std::shared_ptr<OruTask> OruTaskManager::Fetch(KroDrebTaskType type) {
  base::Lock hold(mutex_);
  while (!stopped_ && !OruUT::isShutdownRequested()) {
    Entry* next = nullptr;
    size_t at_work = 1;  // including the task that this call will return
    platform::Deadline first_rest_end = platform::kNever;
    for (auto& [id, entry] : tasks_) {
      if (entry.task->getType() != type) continue;
      at_work += entry.fetched;
      if (entry.fetched || entry.fetch_locks > 0 ||
          entry.task->getState() != KRO_DREB_TASK_STATE_WAITING) {
        continue;
      }
      if (const auto rest_end = entry.task->getRestEnd(); rest_end > platform::Now()) {
        first_rest_end = std::min(first_rest_end, rest_end);
      } else if (next == nullptr || entry.last_turn < next->last_turn) {
        next = &entry;
      }
    }
    if (next == nullptr) {
      changed_.WaitUntil(mutex_, first_rest_end);
      continue;
    }
    next->fetched = true;
    next->last_turn = ++turns_;
    // One executor always stays free for the next game. If no thread can be started for it, that
    // game has to wait until another one has ended.
    if (type == KRO_DREB_TASK_TYPE_FENNOX && at_work == executor_counts_[type]) AddExecutor(type);
    return next->task;
  }
  return nullptr;
}

// Calls `work` with the task's entry, and wakes the executors, because the task may run now.
int32_t OruTaskManager::WithEntry(KroDrebTaskId id, const std::function<int32_t(Entry&)>& work) {
  base::Lock hold(mutex_);
  const auto found = tasks_.find(id);
  if (found == tasks_.end()) return kTaskNotFound;
  changed_.NotifyAll();
  return work(found->second);
}

int32_t OruTaskManager::startDownloadTask(KroDrebTaskId id) {
  const std::shared_ptr<OruTask> task = Find(id);
  if (task == nullptr) return kTaskNotFound;
  const int32_t result = task->Enqueue();
  base::Lock hold(mutex_);
  changed_.NotifyAll();
  return result;
}

int32_t OruTaskManager::stopDownloadTask(KroDrebTaskId id) {
  const std::shared_ptr<OruTask> task = Find(id);
  return task != nullptr ? task->Stop() : kTaskNotFound;
}

int32_t OruTaskManager::taskFetchLock(KroDrebTaskId id) {
  return WithEntry(id, [](Entry& entry) {
    ++entry.fetch_locks;
    return 0;
  });
}

int32_t OruTaskManager::taskFetchUnlock(KroDrebTaskId id) {
  return WithEntry(id, [](Entry& entry) {
    if (entry.fetch_locks == 0) return kRefused;
    --entry.fetch_locks;
    return 0;
  });
}

}  // namespace oru
