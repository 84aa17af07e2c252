// The engine's job thread. It runs jobs one after the other, in the order in which they were
// queued. All calls may be made from any thread, and even from a job, because the manager never
// holds its lock while it calls a job.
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

  // Queues a job. Returns kNotInitialized unless the transfer engine is started. If this fails, the
  // job's Finished is never called.
  static int32_t Enqueue(const Job& job);
  // Cancels a job. If it is still queued, its Finished is called immediately, on this thread. If it
  // is running, it is only asked to stop. Returns kTaskNotFound for any other job.
  static int32_t Cancel(const Job& job);

  // Starts the thread. The engine's start calls this.
  int32_t Start();
  // Cancels all jobs, and waits until the running one has ended. The engine's end calls this.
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
