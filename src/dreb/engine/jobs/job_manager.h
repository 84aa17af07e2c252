// The engine's job thread, which runs jobs one after the other in the order of their arrival. Safe
// from any thread, also from a job: no job is called under the manager's lock.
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

  // These two reach the engine's manager; kNotInitialized without one. A job that is refused gets
  // no Finished.
  static int32_t Enqueue(const Job& job);
  // A waiting job is finished at once, on this thread; the running one is only told.
  // kTaskNotFound for any other.
  static int32_t Cancel(const Job& job);

  // For the engine's start and end. Stop cancels all jobs, and waits for the running one.
  int32_t Start();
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
