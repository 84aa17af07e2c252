#include "dreb/engine/jobs/job_manager.h"

#include <algorithm>

#include "common_lib/frame/no_memory.h"
#include "dreb/base/dreb_error.h"
#include "dreb/engine/engine.h"

namespace oru {
namespace {

// Calls the job's Finished with its result, but not a second time if that call runs out of memory.
void Finish(OruJob& job, int32_t result) {
  frame::OrNoMemory(0, [&] {
    job.Finished(result);
    return 0;
  });
}

void FinishUnrun(OruJob& job) {
  job.Cancel();
  Finish(job, kCanceled);
}

}  // namespace

int32_t OruJobManager::Enqueue(const Job& job) {
  return TheEngine::With({job.get()}, [&](Engine& engine) { return engine.jobs.Add(job); });
}

int32_t OruJobManager::Cancel(const Job& job) {
  return TheEngine::With({job.get()}, [&](Engine& engine) { return engine.jobs.Withdraw(job); });
}

int32_t OruJobManager::Start() {
  return thread_.Start("KroDrebJobThread", [this] { Work(); }) == 0 ? 0 : kFailed;
}

void OruJobManager::Stop() {
  orulist<Job> waiting;
  Job running;
  {
    base::Lock hold(mutex_);
    stopped_ = true;
    waiting.swap(waiting_);
    running = running_;
    changed_.NotifyAll();
  }
  for (const Job& job : waiting) FinishUnrun(*job);
  if (running != nullptr) running->Cancel();
  thread_.Join();
}

int32_t OruJobManager::Add(const Job& job) {
  base::Lock hold(mutex_);
  if (stopped_) return kNotInitialized;
  waiting_.push_back(job);
  changed_.NotifyAll();
  return 0;
}

int32_t OruJobManager::Withdraw(const Job& job) {
  bool waited;
  {
    base::Lock hold(mutex_);
    const auto found = std::ranges::find(waiting_, job);
    waited = found != waiting_.end();
    if (!waited && job != running_) return kTaskNotFound;
    if (waited) waiting_.erase(found);
  }
  if (waited) {
    FinishUnrun(*job);
  } else {
    job->Cancel();
  }
  return 0;
}

void OruJobManager::Work() {
  while (const Job job = Next()) {
    const auto run = [&] { return job->Run(); };
    Finish(*job, job->IsCanceled() ? kCanceled : frame::OrNoMemory(kNoMemory, run));
    base::Lock hold(mutex_);
    running_ = nullptr;  // `job` is destroyed after the lock is released
  }
}

// Waits for the next job. Returns null if the manager has been stopped.
OruJobManager::Job OruJobManager::Next() {
  base::Lock hold(mutex_);
  while (waiting_.empty() && !stopped_) changed_.Wait(mutex_);
  if (stopped_) return nullptr;
  running_ = std::move(waiting_.front());
  waiting_.pop_front();
  return running_;
}

}  // namespace oru
