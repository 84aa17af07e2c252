// The update tasks, in the order in which they were made. A worker thread waits until the first
// task is cancelled, removes it, and continues with the next. Any thread may call the queue.
//
// A thread that holds a task's lock must not take the queue's.
#pragma once

#include <cstdint>
#include <list>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "platform/wait.h"
#include "updater/events/updater_error.h"
#include "updater/update/task.h"

namespace kro::Updater::Update {

// Used in place of a task's id if there is no task.
constexpr int32_t kNoTask = -1;

class TaskQueue {
 public:
  ~TaskQueue() { Shutdown(); }

  int32_t StartWorker();
  // Ends the worker and waits for it.
  void Shutdown();

  // Adds a task and returns its id. Ids count up from 1, and none is used twice.
  int32_t CreateTask(TaskInfo info = {});
  // Cancels a task. Returns kNoSuchTask if there is none, or if it is cancelled already.
  int32_t CancelTask(int32_t id);

  // Calls `work(Task&)` with the queue's lock held, and returns its result. Returns kNoSuchTask if
  // there is no such task.
  int32_t WithTask(int32_t id, auto work) {
    base::Lock hold(lock_);
    for (Entry& entry : entries_) {
      if (entry.id == id) return work(entry.task);
    }
    return kNoSuchTask;
  }

  // Returns the id of the first task that is not cancelled and describes it, or returns kNoTask.
  int32_t GetCurrentTask(TaskInfo* info) const;
  // Returns how many tasks are not cancelled.
  int32_t GetNumOfTask() const;

  // Returns whether the first task is in one of the phases in which it reads its package or writes
  // the image.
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
  std::list<Entry> entries_ GUARDED_BY(lock_);  // only the worker removes entries
  int32_t last_id_ GUARDED_BY(lock_) = 0;
  bool shutdown_ GUARDED_BY(lock_) = false;
  platform::Thread worker_;
};

}  // namespace kro::Updater::Update
