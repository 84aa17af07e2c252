// The task of a title that is played while it is installed.
//
// While it runs, its activity sets a fennox engine in it (dreb/fennox/fennox.h), and the task
// passes the game's calls to that engine. The calls may be made from any thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/frame/no_memory.h"
#include "dreb/engine/tasks/task.h"
#include "dreb/fennox/fennox.h"

namespace oru {

enum OruFennoxType : int32_t {
  ORU_FENNOX_TYPE_NONE = 0,
  ORU_FENNOX_TYPE_DISC_COPY = 1,
  ORU_FENNOX_TYPE_NETWORK = 2,
  ORU_FENNOX_TYPE_EMULATION = 3,
  ORU_FENNOX_TYPE_LOCAL = 4,  // continues a download from a USB device or a disc
};

// Called when the game or its disc changes state. The task's mutex is held during the call, so
// no call comes after ResetGameListener has returned.
class IOruGameListener {
 public:
  using Notice = void (IOruGameListener::*)(std::string_view title_id);

  virtual ~IOruGameListener() = default;
  virtual void GameDiscInserted(std::string_view /*title_id*/) {}
  virtual void GameDiscEjected(std::string_view /*title_id*/) {}
  virtual void GameWillStart(std::string_view /*title_id*/) {}
  virtual void GameStopped(std::string_view /*title_id*/) {}
  virtual void GameSuspended(std::string_view /*title_id*/) {}
  virtual void GameWillResume(std::string_view /*title_id*/) {}
};

// Called when the task is suspended, resumed or reset. The task's mutex is held during the call,
// so no call comes after RemoveTaskFennoxListener has returned.
class IOruTaskFennoxListener {
 public:
  virtual ~IOruTaskFennoxListener() = default;
  virtual void TaskFennoxSuspended() = 0;
  virtual void TaskFennoxResumed() = 0;
  virtual void TaskFennoxReset() = 0;
};

// The functions that OruFennox has too, such as getLocus, call the fennox engine. They return
// kFennoxNotRunning if there is no fennox engine.
class OruTaskFennox : public OruTask {
 public:
  OruTaskFennox(const Stored& stored, OruFennoxType type, std::string_view title_id)
      : OruTask(stored), type_(type), title_id_(title_id) {}

  int32_t getVariant() const override { return type_; }
  const orustring& title_id() const { return title_id_; }

  // Sets the activity's fennox engine, or removes it if `engine` is null. First waits for the
  // game's current call to return. That call may use the activity's listeners, so the caller of
  // setFennox must hold none of the locks that they take.
  void setFennox(OruFennox* engine);
  bool hasFennox() const;
  // Calls `work` with the fennox engine, which can't be removed during the call. Returns
  // kFennoxNotRunning if there is none.
  int32_t WithFennox(auto work) const {
    base::Lock hold(engine_mutex_);
    if (engine_ == nullptr) return kFennoxNotRunning;
    return frame::OrNoMemory(kFennoxNoMemory,
                             [&, &engine = *engine_]() -> int32_t { return work(engine); });
  }

  int32_t getLocus(const OruFennoxIdList& ids, OruFennoxLocusList& loci) const;
  int32_t setTodoList(const OruFennoxToDoList& list);
  int32_t getTodoList(OruFennoxToDoList& list, uint32_t most) const;
  int32_t prefetch(const OruFennoxIdList& ids, int8_t locus);
  int32_t getEta(const OruFennoxIdList& ids, int64_t& seconds) const;
  int32_t GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed, uint64_t& total) const;
  int32_t setInstallSpeed(int32_t speed);
  int32_t getInstallSpeed(int32_t& speed) const;
  int32_t setLanguageMask(uint64_t mask);
  int32_t getLanguageMask(uint64_t& mask) const;
  int32_t snapshot(const char* path) const;
  int32_t snapshotByFilename(const char* name) const;
  int32_t RequestNextChunks(uint32_t count, uint32_t& requested);
  int32_t requestNextChunk();
  // Adds languages to the fennox engine's mask. If there is no fennox engine, returns
  // kFennoxNotRunning, and keeps `mask` for the next activity.
  int32_t addLanguageMask(uint64_t mask);
  // Returns the mask that addLanguageMask has kept for the next activity.
  uint64_t getAppendedLanguageMask() const { return appended_mask_; }

  // Writes the status document (dreb/fennox/status_xml.h) from the stored values. This works even
  // if no activity is running.
  int32_t SnapshotStored(const char* path) const;

  void AddTaskFennoxListener(IOruTaskFennoxListener* listener);
  void RemoveTaskFennoxListener(IOruTaskFennoxListener* listener);
  // Asks the listeners to pause. The main system would call this; no program here does.
  void Suspend() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxSuspended); }
  // Asks the listeners to continue after Suspend. The main system would call this; no program here
  // does.
  void Resume() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxResumed); }
  // Asks the listeners to read the to-do list again. The main system would call this; no program
  // here does.
  void Reset() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxReset); }

  // Replaces the only listener for notices about the game.
  void SetGameListener(IOruGameListener* listener);
  void ResetGameListener() { SetGameListener(nullptr); }
  // Passes a notice to the game listener, if `title_id` is this task's title.
  void TellGameListener(IOruGameListener::Notice notice, std::string_view title_id);
  // Waits until a run has set its fennox engine. Returns as soon as it is clear that none will: the
  // task is stopped or cancelled, its run has ended, the transfer engine is shutting down, or the
  // task is waiting and there are no executors (`queue_is_served` is false).
  void WaitForFennox(bool queue_is_served) const;

 private:
  void TellFennoxListeners(void (IOruTaskFennoxListener::*notice)());

  const OruFennoxType type_;
  const orustring title_id_;

  oruset<IOruTaskFennoxListener*> fennox_listeners_ GUARDED_BY(mutex_);
  IOruGameListener* game_listener_ GUARDED_BY(mutex_) = nullptr;

  // Held during a whole call from the game. It is taken before the fennox engine's own locks.
  mutable base::RecursiveMutex engine_mutex_;
  OruFennox* engine_ GUARDED_BY(engine_mutex_) = nullptr;
  std::atomic<uint64_t> appended_mask_ = 0;
};

}  // namespace oru
