// Everything that the transfer engine owns between its start and its end. Only this folder includes
// this header.
#pragma once

#include <cstdint>

#include "common_lib/frame/instance.h"
#include "dreb/base/dreb_error.h"
#include "dreb/engine/jobs/job_manager.h"
#include "dreb/engine/tasks/task_manager.h"

namespace oru {

// Starts and ends the global objects of the lower-level folders: the heap, HTTP, XML, the locks of
// the stored parameters, and the disc copy. It is the engine's first member, so it ends last. A
// call that hasn't returned yet keeps the engine alive, and can therefore use the heap until it
// returns.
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
