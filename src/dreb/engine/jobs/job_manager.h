// The engine's job thread. It runs jobs one after the other, in the order of their arrival. All
// calls may be made from any thread and from a job itself: no job is called under the manager's
// lock.
#pragma once

#include <cstdint>
#include <memory>

#include "base/mutex.h"
#include "dreb/base/heap.h"
#include "dreb/base/job.h"
#include "platform/named_thread.h"
#include "platform/wait.h"

namespace oru {

class OruJobManager {
 public:
  using Job = std::shared_ptr<OruJob>;

  // Queues a job on the engine's manager. Returns kNotInitialized unless the engine is started. A
  // job that is refused doesn't get Finished.
  static int32_t Enqueue(const Job& job);
  // Cancels a job of the engine's manager. A waiting job gets Finished at once, on this thread. The
  // running job is only told to stop. Returns kTaskNotFound for any other.
  static int32_t Cancel(const Job& job);

  // Starts the thread. The engine's start calls this.
  int32_t Start();
  // Cancels all jobs and waits for the running one. The engine's end calls this.
  void Stop();

 private:
  int32_t Add(const Job& job);
  int32_t Withdraw(const Job& job);
  void Work();
  Job Next();

  base::Mutex mutex_;
  platform::Condition changed_;
  orulist<Job> waiting_ GUARDED_BY(mutex_);
  Job running_ GUARDED_BY(mutex_);
  bool stopped_ GUARDED_BY(mutex_) = false;
  platform::Thread thread_;
};

}  // namespace oru
