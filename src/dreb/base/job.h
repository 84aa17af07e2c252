// A piece of work for the engine's job thread. Everybody who uses a job has a shared pointer to it.
//
// The job thread calls Run, and then Finished with the result of Run. If a job is cancelled before
// it runs, only Finished is called, with kCanceled. Finished is therefore called exactly once for
// every job that was queued.
#pragma once

#include <atomic>
#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

class OruJob {
 public:
  explicit OruJob(const char* name) : name_(name != nullptr ? name : "") {}
  virtual ~OruJob() = default;

  // May be called from any thread. An override has to stop the job's work, and to call this
  // function too.
  virtual void Cancel() { canceled_ = true; }
  virtual int32_t Run() = 0;
  virtual void Finished(int32_t /*result*/) {}

  bool IsCanceled() const { return canceled_; }
  const orustring& name() const { return name_; }

 private:
  const orustring name_;
  std::atomic<bool> canceled_ = false;
};

}  // namespace oru
