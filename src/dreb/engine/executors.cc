// The task manager's threads, and what decides which task they take.
#include "dreb/base/ut.h"
#include "dreb/engine/act.h"
#include "dreb/engine/tasks/task_manager.h"

namespace oru {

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
  // The process may have ended between a task's last run and its deletion.
  ForEach([this](OruTask& task) { DeleteIfDone(task); });
  base::Lock hold(mutex_);
  if (stopped_ || !factory_) return kNotInitialized;
  if (started_) return kAlreadyInitialized;
  for (platform::Thread& executor : executors_) {
    const auto work = [this, uploads = &executor == executors_] { Execute(uploads); };
    if (!executor.joinable() && executor.Start("KroDrebWorkerThread", work) != 0) return kFailed;
  }
  started_ = true;
  return 0;
}

void OruTaskManager::StopExecutors() {
  {
    base::Lock hold(mutex_);
    stopped_ = true;
    changed_.NotifyAll();
  }
  ForEach([](OruTask& task) { task.Interrupt(); });
  for (platform::Thread& executor : executors_) executor.Join();
}

bool OruTaskManager::HasExecutors() const {
  base::Lock hold(mutex_);
  return started_ && !stopped_;
}

void OruTaskManager::Execute(bool uploads) {
  while (const std::shared_ptr<OruTask> task = Fetch(uploads)) {
    task->execute();
    WithEntry(task->id(), [](Entry& entry) {
      entry.fetched = false;
      return 0;
    });
    DeleteIfDone(*task);
  }
}

// Null when the engine ends. Turns go round, so a task that keeps coming back starves no other.
std::shared_ptr<OruTask> OruTaskManager::Fetch(bool uploads) {
  base::Lock hold(mutex_);
  for (; !stopped_ && !OruUT::isShutdownRequested(); changed_.Wait(mutex_)) {
    Entry* next = nullptr;
    for (auto& [id, entry] : tasks_) {
      const bool ready = !entry.fetched && entry.fetch_locks == 0 &&
                         entry.task->getState() == KRO_DREB_TASK_STATE_WAITING &&
                         (entry.task->getType() == KRO_DREB_TASK_TYPE_UPLOAD) == uploads;
      if (ready && (next == nullptr || entry.last_turn < next->last_turn)) next = &entry;
    }
    if (next == nullptr) continue;
    next->fetched = true;
    next->last_turn = ++turns_;
    return next->task;
  }
  return nullptr;
}

// The executors look at the entry afterwards.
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
