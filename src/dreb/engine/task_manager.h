// Holds all tasks. Safe from any thread.
//
// Tasks are handed out in shared pointers, so that their files are read, and all else that takes
// time is done, without the manager's lock.
#pragma once

#include <cstdint>
#include <memory>

#include "base/mutex.h"
#include "dreb/base/heap.h"
#include "dreb/engine/task.h"

namespace oru {

class OruTaskManager {
 public:
  using Tasks = oruvector<std::shared_ptr<OruTask>>;

  // Null unless the engine is started. The engine's heap lasts as long as this pointer, so drop
  // tasks before it.
  static std::shared_ptr<OruTaskManager> GetInstance();

  // Takes up the tasks in the task folder. One that can't be read is logged and left as it is.
  void RestoreTasks();

  // Null if there is none.
  std::shared_ptr<OruTask> Find(KroDrebTaskId id) const;
  // The queue of one type: ascending by id.
  Tasks Queue(KroDrebTaskType type) const;

 private:
  mutable base::Mutex mutex_;
  orumap<KroDrebTaskId, std::shared_ptr<OruTask>> tasks_ GUARDED_BY(mutex_);
};

}  // namespace oru
