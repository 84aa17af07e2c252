// The task of a title that is played while it is installed.
//
// While it runs, its activity publishes an engine on it (dreb/fennox/fennox.h). The game's
// questions and wishes go through the task to that engine. The calls may be made from any thread.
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
  ORU_FENNOX_TYPE_LOCAL = 4,  // follows a download from a USB device or a disc
};

// Hears what the game does. It is called under the task's mutex, so no call comes after
// ResetGameListener has returned.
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

// Hears when the task is suspended, resumed or reset. It is called under the task's mutex, so no
// call comes after RemoveTaskFennoxListener has returned.
class IOruTaskFennoxListener {
 public:
  virtual ~IOruTaskFennoxListener() = default;
  virtual void TaskFennoxSuspended() = 0;
  virtual void TaskFennoxResumed() = 0;
  virtual void TaskFennoxReset() = 0;
};

// A function that OruFennox has too, such as getLocus, asks the published engine. It returns
// kFennoxNotRunning if no engine is published.
class OruTaskFennox : public OruTask {
 public:
  OruTaskFennox(const Stored& stored, OruFennoxType type, std::string_view title_id)
      : OruTask(stored), type_(type), title_id_(title_id) {}

  int32_t getVariant() const override { return type_; }
  const orustring& title_id() const { return title_id_; }

  // Publishes the activity's engine, or withdraws it if `engine` is null. The call waits until no
  // question of the game is under way. Such a question may call the activity's listeners, so the
  // caller holds none of the locks that they take.
  void setFennox(OruFennox* engine);
  bool hasFennox() const;
  // Calls `work` with the published engine, which isn't withdrawn meanwhile. Returns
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
  // Adds languages to the published engine's mask. If no engine is published, the call returns
  // kFennoxNotRunning and keeps the mask for the next activity.
  int32_t addLanguageMask(uint64_t mask);
  // Returns the mask that addLanguageMask has kept.
  uint64_t getAppendedLanguageMask() const { return appended_mask_; }

  // Writes the status document (dreb/fennox/status_xml.h) from the stored values. No activity has
  // to run.
  int32_t SnapshotStored(const char* path) const;

  void AddTaskFennoxListener(IOruTaskFennoxListener* listener);
  void RemoveTaskFennoxListener(IOruTaskFennoxListener* listener);
  // Tells the listeners to pause. The main system would call this; no program here does.
  void Suspend() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxSuspended); }
  // Tells the listeners to go on after Suspend. The main system would call this; no program here
  // does.
  void Resume() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxResumed); }
  // Tells the listeners to look at the to-do list anew. The main system would call this; no program
  // here does.
  void Reset() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxReset); }

  // Replaces the one listener to the game's notices.
  void SetGameListener(IOruGameListener* listener);
  void ResetGameListener() { SetGameListener(nullptr); }
  // Passes a notice on to the game listener, if `title_id` is this task's title.
  void TellGameListener(IOruGameListener::Notice notice, std::string_view title_id);
  // Waits until a run has published its engine. Returns at once if none will: the task is stopped
  // or cancelled, its run has ended, the engine shuts down, or the task waits and no executor would
  // take it (`queue_is_served` is false).
  void WaitForFennox(bool queue_is_served) const;

 private:
  void TellFennoxListeners(void (IOruTaskFennoxListener::*notice)());

  const OruFennoxType type_;
  const orustring title_id_;

  oruset<IOruTaskFennoxListener*> fennox_listeners_ GUARDED_BY(mutex_);
  IOruGameListener* game_listener_ GUARDED_BY(mutex_) = nullptr;

  // Held during a whole question of the game. It is taken before the engine's own locks.
  mutable base::RecursiveMutex engine_mutex_;
  OruFennox* engine_ GUARDED_BY(engine_mutex_) = nullptr;
  std::atomic<uint64_t> appended_mask_ = 0;
};

}  // namespace oru
