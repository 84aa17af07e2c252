// The update tasks in the order of their arrival, and the worker that runs the first of them. A
// task leaves when it is cancelled and the worker has reached it. Safe from any thread.
//
// Locks: the queue's, then a task's.
#pragma once

#include <cstdint>
#include <list>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "platform/wait.h"
#include "updater/events/updater_error.h"
#include "updater/update/task.h"

namespace kro::Updater::Update {

constexpr int32_t kNoTask = -1;

class TaskQueue {
 public:
  ~TaskQueue() { Shutdown(); }

  int32_t StartWorker();
  // Returns when the worker has ended.
  void Shutdown();

  // Returns the task's id. Ids begin at 1 and are never used again.
  int32_t CreateTask(TaskInfo info = {});
  // kNoSuchTask also for one that is cancelled already.
  int32_t CancelTask(int32_t id);

  // The result of `work(Task&)`, which runs under the queue's lock; or kNoSuchTask.
  int32_t WithTask(int32_t id, auto work) {
    base::Lock hold(lock_);
    for (Entry& entry : entries_) {
      if (entry.id == id) return work(entry.task);
    }
    return kNoSuchTask;
  }

  // Of those that are not cancelled: the first one's id, or kNoTask; how many they are.
  int32_t GetCurrentTask(TaskInfo* info) const;
  int32_t GetNumOfTask() const;

  // Whether the first task reads its package or writes the image.
  bool IsBusy() const;

 private:
  struct Entry {
    Entry(int32_t new_id, TaskInfo info) : id(new_id), task(std::move(info)) {}
    const int32_t id;
    Task task;
  };

  void Work();

  mutable base::Mutex lock_;
  platform::Condition changed_;
  std::list<Entry> entries_ GUARDED_BY(lock_);  // only the worker takes any out
  int32_t last_id_ GUARDED_BY(lock_) = 0;
  bool shutdown_ GUARDED_BY(lock_) = false;
  platform::Thread worker_;
};

}  // namespace kro::Updater::Update
