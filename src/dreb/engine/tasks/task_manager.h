// Manages all tasks, and the executors, which are the threads that run them. The calls may be made
// from any thread. They return kTaskNotFound if the manager doesn't have the task.
//
// Callers get shared pointers to tasks, so they don't hold the manager's lock while they do
// something slow, such as reading a task's files.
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
  // Returns null if it has no activity for the task. Throws std::bad_alloc if there is no memory.
  using ActivityFactory = std::function<std::unique_ptr<OruAct>(OruTask&)>;
  // Sets a new task's values and creates its files. The task's folder already exists when this is
  // called.
  using Describe = std::function<int32_t(KroDrebTaskId id, OruParamTransaction& values)>;

  // Returns null unless the engine is started. The pointer keeps the engine's heap alive, so
  // release all pointers to tasks before it.
  static std::shared_ptr<OruTaskManager> GetInstance();

  // Restores the stored tasks. If one can't be read, that is logged, and its files stay unchanged.
  // The engine's start calls this.
  void RestoreTasks();
  // Interrupts all runs, and waits until the executors have ended. The engine's end calls this,
  // after OruUT::requestShutdown.
  void StopExecutors();

  // Sets the function that creates the activities. StartExecutors needs it.
  void SetActivityFactory(ActivityFactory factory);
  // Begins to run the waiting tasks. The main system calls this; the core process never does. The
  // caller has to hold the disk, and "/user" must be writable. Returns kAlreadyInitialized if it is
  // called again.
  //
  // Five executors run downloads and one runs uploads. The task whose last run is longest ago comes
  // first. Play-while-installing tasks last as long as their games and mostly wait, so each running
  // one has an executor of its own.
  int32_t StartExecutors();
  // Creates an activity for a run of the task. Returns null if the factory has none.
  std::unique_ptr<OruAct> CreateActivity(OruTask& task) const;

  // Returns null if the manager has no such task.
  std::shared_ptr<OruTask> Find(KroDrebTaskId id) const;
  // Finds a title's play-while-installing task. Returns null if the title has none.
  std::shared_ptr<OruTaskFennox> FindFennox(std::string_view title_id) const;
  // Finds the id of a title's play-while-installing task.
  int32_t findFennoxTaskId(std::string_view title_id, KroDrebTaskId& id) const;
  // Returns all tasks of one type, in the order of their ids.
  Tasks Queue(KroDrebTaskType type) const;

  // Makes a new task that waits for an executor. `describe` sets its values in the same transaction
  // that stores its state. After a failure nothing is left of the task, and `id` is unchanged. All
  // registrations (registration.h) use this.
  int32_t AddTask(KroDrebTaskType type, const Describe& describe, KroDrebTaskId& id);
  // Registers the play-while-installing task that fetches the rest of a game whose first chunks
  // were downloaded and installed. A stopped task of the same title is replaced. Returns kRefused
  // if the title has one that is waiting or running. The disk may be nearly full, because the
  // installation has already reserved the space for the whole game.
  int32_t createFennoxTask(KroDrebTaskId download_id);

  // Makes a task of any type wait for an executor. A task that is still being stopped waits again
  // afterwards. Returns kRefused for a finished task.
  int32_t startDownloadTask(KroDrebTaskId id);
  // Stops a task of any type. A running one is only asked to end. Returns kRefused while the task
  // can't be cancelled.
  int32_t stopDownloadTask(KroDrebTaskId id);
  // Keeps executors from taking the task until taskFetchUnlock. The current run continues. The
  // calls can be nested.
  int32_t taskFetchLock(KroDrebTaskId id);
  // Undoes one taskFetchLock. Returns kRefused if there is none.
  int32_t taskFetchUnlock(KroDrebTaskId id);

  // Writes the status document of a title's play-while-installing task from its stored values.
  int32_t snapshot(std::string_view title_id, const char* path) const;

  // Informs a title's task that the game's disc is in the drive, and starts the copy from the disc.
  // On this processor there is no such copy, so the call fails with kNotSupported.
  int32_t GameDiscInserted(std::string_view title_id);
  // Informs the title's task that the game's disc was taken out.
  void GameDiscEjected(std::string_view title_id);
  // The main system calls this before it starts a game. If the title has a play-while-installing
  // task, the call waits until the task can answer the game's calls, or until it is clear that it
  // never will. If the task is stopped, or stops meanwhile, it is started again once, unless it was
  // stopped on purpose since the engine's start.
  int32_t GameWillStart(std::string_view title_id, KroDrebGameBootType boot = {});
  // Interrupts the copy from the disc when a game begins to boot from it. The main system would
  // call this; no program here does.
  void GameStartBoot(KroDrebGameBootType boot);
  // Resumes the copy from the disc when a game has finished booting from it. The main system would
  // call this; no program here does.
  void GameStopBoot(KroDrebGameBootType boot);
  // The main system calls this when a game has ended.
  void GameStopped(std::string_view title_id, KroDrebGameBootType boot = {});
  // The main system calls this when a game was suspended.
  void GameSuspended(std::string_view title_id, KroDrebGameBootType boot = {});
  // The main system calls this before a suspended game resumes.
  void GameWillResume(std::string_view title_id, KroDrebGameBootType boot = {});
  // Ends the copy from the disc if it is this title's. The main system would call this; no program
  // here does.
  int32_t GameWillBeDeleted(std::string_view title_id);
  // Ends the copy from the disc and stops the title's task. The main system would call this; no
  // program here does.
  int32_t StopDiscCopy(std::string_view title_id);
  // Ends the copy from the disc and stops all tasks that can be stopped. The main system would call
  // this; no program here does.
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
  void DeleteIfDone(OruTask& task);
  void Delete(const OruTask& task);
  bool HasExecutors() const;
  void TellTitle(IOruGameListener::Notice notice, std::string_view title_id) const;

  OruAppUT applications_;

  // Held while a task's folder is created or removed. It is taken before `mutex_`.
  base::Mutex folders_mutex_;

  mutable base::Mutex mutex_;
  platform::Condition changed_;
  orumap<KroDrebTaskId, Entry> tasks_ GUARDED_BY(mutex_);
  ActivityFactory factory_ GUARDED_BY(mutex_);
  uint64_t turns_ GUARDED_BY(mutex_) = 0;
  bool started_ GUARDED_BY(mutex_) = false;
  bool stopped_ GUARDED_BY(mutex_) = false;
  std::list<platform::Thread> executors_ GUARDED_BY(mutex_);
  size_t executor_counts_[KRO_DREB_TASK_TYPE_FENNOX + 1] GUARDED_BY(mutex_) = {};
};

}  // namespace oru
