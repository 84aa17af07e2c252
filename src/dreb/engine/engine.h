// All that the engine has from its start to its end. Only for this folder.
#pragma once

#include <cstdint>

#include "common_lib/frame/instance.h"
#include "dreb/base/dreb_error.h"
#include "dreb/engine/jobs/job_manager.h"
#include "dreb/engine/tasks/task_manager.h"

namespace oru {

// The heap and what else the lower folders keep for the whole process. It ends after the engine's
// other members, and so only with the last call that uses them.
class Foundation {
 public:
  Foundation() = default;
  ~Foundation();
  Foundation(const Foundation&) = delete;
  Foundation& operator=(const Foundation&) = delete;

  int32_t Start();

 private:
  bool started_ = false;
};

struct Engine {
  int32_t Start();
  // Ends the threads.
  void Terminate();

  Foundation foundation;
  OruJobManager jobs;
  OruTaskManager tasks;
};

using TheEngine = frame::Instance<Engine, frame::Refusals{kNotInitialized, kAlreadyInitialized,
                                                          kBadArgument, kNoMemory}>;

}  // namespace oru
