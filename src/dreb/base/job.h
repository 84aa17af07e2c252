// A piece of work for the engine's job thread, handed around in a shared pointer.
//
// The job thread calls Run and then Finished with its result. A job that is cancelled while it
// waits isn't run, and gets Finished with kCanceled. So every job that was queued gets Finished
// once.
#pragma once

#include <atomic>
#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

class OruJob {
 public:
  explicit OruJob(const char* name) : name_(name != nullptr ? name : "") {}
  virtual ~OruJob() = default;

  // May be called from any thread. An override makes its work stop, and also calls this one.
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
