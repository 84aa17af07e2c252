// The task of a title that is played while it is installed. Its activity publishes an engine on it,
// which then answers the game. Safe from any thread.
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
  ORU_FENNOX_TYPE_LOCAL = 4,  // as the network's, of a download that had a local source
};

// Both kinds of listener are called under the task's mutex, so not once they have been removed.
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

class IOruTaskFennoxListener {
 public:
  virtual ~IOruTaskFennoxListener() = default;
  virtual void TaskFennoxSuspended() = 0;
  virtual void TaskFennoxResumed() = 0;
  virtual void TaskFennoxReset() = 0;
};

class OruTaskFennox : public OruTask {
 public:
  OruTaskFennox(const Stored& stored, OruFennoxType type, std::string_view title_id)
      : OruTask(stored), type_(type), title_id_(title_id) {}

  int32_t getVariant() const override { return type_; }
  const orustring& title_id() const { return title_id_; }

  // Null withdraws the engine. It waits for a forwarded call that is under way, whose notices may
  // reach the activity: hold none of the activity's locks.
  void setFennox(OruFennox* engine);
  bool hasFennox() const;
  // Gives the engine to `work`, and keeps it published meanwhile. kFennoxNotRunning without one.
  int32_t WithFennox(auto work) const {
    base::Lock hold(engine_mutex_);
    if (engine_ == nullptr) return kFennoxNotRunning;
    return frame::OrNoMemory(kFennoxNoMemory,
                             [&, &engine = *engine_]() -> int32_t { return work(engine); });
  }

  // The engine's calls of the same names, through WithFennox.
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
  // Without an engine the mask is kept for the next activity, and the result is kFennoxNotRunning.
  int32_t addLanguageMask(uint64_t mask);
  uint64_t getAppendedLanguageMask() const { return appended_mask_; }

  // Writes the status document from the stored values; no activity has to run.
  int32_t SnapshotStored(const char* path) const;

  void AddTaskFennoxListener(IOruTaskFennoxListener* listener);
  void RemoveTaskFennoxListener(IOruTaskFennoxListener* listener);
  void Suspend() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxSuspended); }
  void Resume() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxResumed); }
  void Reset() { TellFennoxListeners(&IOruTaskFennoxListener::TaskFennoxReset); }

  void SetGameListener(IOruGameListener* listener);
  void ResetGameListener() { SetGameListener(nullptr); }
  // Only if the title is this task's.
  void TellGameListener(IOruGameListener::Notice notice, std::string_view title_id);
  // Until a run has published its engine, or none is going to: the run has ended or is cancelled,
  // the engine shuts down, or the task is in no queue that is served.
  void WaitForFennox(bool queue_is_served) const;

 private:
  void TellFennoxListeners(void (IOruTaskFennoxListener::*notice)());

  const OruFennoxType type_;
  const orustring title_id_;

  oruset<IOruTaskFennoxListener*> fennox_listeners_ GUARDED_BY(mutex_);
  IOruGameListener* game_listener_ GUARDED_BY(mutex_) = nullptr;

  // Before the engine's own locks.
  mutable base::RecursiveMutex engine_mutex_;
  OruFennox* engine_ GUARDED_BY(engine_mutex_) = nullptr;
  std::atomic<uint64_t> appended_mask_ = 0;
};

}  // namespace oru
