// Holds all tasks, and the executors that run those that wait. Safe from any thread.
//
// Tasks are handed out in shared pointers, so that their files are read, and all else that takes
// time is done, without the manager's lock. A task that it doesn't hold gives kTaskNotFound.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <string_view>

#include "base/mutex.h"
#include "dreb/base/heap.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/engine/app_ut.h"
#include "dreb/engine/tasks/task_fennox.h"
#include "platform/named_thread.h"
#include "platform/wait.h"

namespace oru {

class OruTaskManager {
 public:
  using Tasks = oruvector<std::shared_ptr<OruTask>>;
  // Null for a task that it has no activity for. Without memory it throws std::bad_alloc.
  using ActivityFactory = std::function<std::unique_ptr<OruAct>(OruTask&)>;
  // Sets a new task's values and makes its files; its folder is there.
  using Describe = std::function<int32_t(KroDrebTaskId id, OruParamTransaction& values)>;

  // Null unless the engine is started. The engine's heap lasts as long as this pointer, so drop
  // tasks before it.
  static std::shared_ptr<OruTaskManager> GetInstance();

  // For the engine's start: takes up the tasks in the task folder. One that can't be read is logged
  // and left as it is.
  void RestoreTasks();
  // For its end, after the request to shut down: interrupts the runs and waits for them.
  void StopExecutors();

  // Both are the main system's to call, which holds the disk and has "/user" writable. Five
  // executors take downloads and one takes uploads; the task that has waited longest for a turn
  // comes first. A play-while-installing task has an executor of its own whenever it is at work: it
  // lasts as long as its game, most of which it may spend waiting. kAlreadyInitialized.
  void SetActivityFactory(ActivityFactory factory);
  int32_t StartExecutors();
  std::unique_ptr<OruAct> CreateActivity(OruTask& task) const;

  // Null if there is none.
  std::shared_ptr<OruTask> Find(KroDrebTaskId id) const;
  std::shared_ptr<OruTaskFennox> FindFennox(std::string_view title_id) const;
  int32_t findFennoxTaskId(std::string_view title_id, KroDrebTaskId& id) const;
  // The queue of one type: ascending by id.
  Tasks Queue(KroDrebTaskType type) const;

  // The frame of every registration (registration.h): a new id, one transaction, and a task that
  // waits. After a failure nothing is left of it. kNoFreeSpace.
  int32_t AddTask(KroDrebTaskType type, const Describe& describe, KroDrebTaskId& id);
  // Registers what follows the installed part of a game's download. kRefused if the title has that.
  int32_t createFennoxTask(KroDrebTaskId download_id);

  // Of any type. A task whose stop is still under way waits again afterwards; a finished one gives
  // kRefused.
  int32_t startDownloadTask(KroDrebTaskId id);
  // A running task is only told. kRefused while it can't be cancelled.
  int32_t stopDownloadTask(KroDrebTaskId id);
  // No run of the task begins between these two. They nest; kRefused for an unlock too many.
  int32_t taskFetchLock(KroDrebTaskId id);
  int32_t taskFetchUnlock(KroDrebTaskId id);

  // Writes the status document of a title's play-while-installing task from its stored values.
  int32_t snapshot(std::string_view title_id, const char* path) const;

  // What the main system says of games and discs. The title's play-while-installing task and the
  // disc copy hear of it. GameWillStart returns when the task can answer the game, or never will.
  int32_t GameDiscInserted(std::string_view title_id);
  void GameDiscEjected(std::string_view title_id);
  int32_t GameWillStart(std::string_view title_id, KroDrebGameBootType boot = {});
  void GameStartBoot(KroDrebGameBootType boot);
  void GameStopBoot(KroDrebGameBootType boot);
  void GameStopped(std::string_view title_id, KroDrebGameBootType boot = {});
  void GameSuspended(std::string_view title_id, KroDrebGameBootType boot = {});
  void GameWillResume(std::string_view title_id, KroDrebGameBootType boot = {});
  int32_t GameWillBeDeleted(std::string_view title_id);
  int32_t StopDiscCopy(std::string_view title_id);
  // Stops those that can be stopped.
  void AbortAllTasks();

  const OruAppUT& applications() const { return applications_; }

 private:
  struct Entry {
    std::shared_ptr<OruTask> task;
    uint32_t fetch_locks = 0;
    bool fetched = false;
    uint64_t last_turn = 0;
  };

  int32_t TakeUp(KroDrebTaskId id);
  void ForEach(const std::function<void(OruTask&)>& work) const;
  KroDrebTaskId NewId() const REQUIRES(folders_mutex_);
  int32_t WithEntry(KroDrebTaskId id, const std::function<int32_t(Entry&)>& work);
  int32_t AddExecutor(KroDrebTaskType type) REQUIRES(mutex_);
  void Execute(KroDrebTaskType type);
  std::shared_ptr<OruTask> Fetch(KroDrebTaskType type);
  void DeleteIfDone(const OruTask& task);
  bool HasExecutors() const;
  void TellTitle(IOruGameListener::Notice notice, std::string_view title_id) const;

  OruAppUT applications_;

  // Held while a task's folder is made or taken away. Before `mutex_`.
  base::Mutex folders_mutex_;

  mutable base::Mutex mutex_;
  platform::Condition changed_;
  orumap<KroDrebTaskId, Entry> tasks_ GUARDED_BY(mutex_);
  ActivityFactory factory_ GUARDED_BY(mutex_);
  uint64_t turns_ GUARDED_BY(mutex_) = 0;
  bool started_ GUARDED_BY(mutex_) = false;
  bool stopped_ GUARDED_BY(mutex_) = false;
  std::list<platform::Thread> executors_ GUARDED_BY(mutex_);
  // By type.
  size_t executor_counts_[KRO_DREB_TASK_TYPE_FENNOX + 1] GUARDED_BY(mutex_) = {};
};

}  // namespace oru
