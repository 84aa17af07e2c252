// A piece of work for the engine's job thread, handed around in a shared pointer.
//
// A job that was queued gets Finished exactly once: with the result of Run, on the job thread, or
// with kCanceled and without Run if it was cancelled while it waited.
#pragma once

#include <atomic>
#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

class OruJob {
 public:
  explicit OruJob(const char* name) : name_(name != nullptr ? name : "") {}
  virtual ~OruJob() = default;

  // From any thread. An override adds what stops its work, and calls this.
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
