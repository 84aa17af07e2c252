// A transfer that the engine holds: what is known of it without the disk. All else is in its stored
// parameters. Safe from any thread.
#pragma once

#include <cstdint>
#include <memory>

#include "base/mutex.h"
#include "dreb/base/heap.h"
#include "dreb/task_types/content_id.h"
#include "dreb/task_types/records.h"
#include "dreb/task_types/task_word.h"

namespace oru {

class OruTask {
 public:
  // What the files say of a task.
  struct Stored {
    KroDrebTaskId id;
    KroDrebTaskParam word;         // without the bit for the error
    KroDrebTaskProgress progress;  // without its word
    OruTaskContentId content_id;   // empty if it has none
  };

  // A task that was running comes back waiting. kBadArgument for values that no task can have, or
  // the reader's failure. Writes nothing.
  static int32_t Restore(KroDrebTaskId id, std::shared_ptr<OruTask>* task);

  explicit OruTask(const Stored& stored);
  virtual ~OruTask() = default;

  KroDrebTaskId id() const { return id_; }
  const OruTaskContentId& content_id() const { return content_id_; }

  KroDrebTaskParam getParam() const;
  KroDrebTaskType getType() const { return TaskWord::Type::Of(getParam()); }
  KroDrebTaskSubType getSubType() const { return TaskWord::SubType::Of(getParam()); }
  KroDrebTaskState getState() const { return TaskWord::State::Of(getParam()); }
  KroDrebTaskRunState getRunStatus() const { return TaskWord::RunState::Of(getParam()); }
  int32_t getExtParam() const { return TaskWord::Extension::Of(getParam()); }
  void getProgress(KroDrebTaskProgress& progress) const;

 private:
  const KroDrebTaskId id_;
  const OruTaskContentId content_id_;

  // No other lock is taken under it, so a task may be asked under any.
  mutable base::Mutex status_mutex_;
  KroDrebTaskParam word_ GUARDED_BY(status_mutex_);
  KroDrebTaskProgress progress_ GUARDED_BY(status_mutex_);
};

}  // namespace oru
