// A lock for many readers or one writer, given in the order of asking: neither side starves.
//
// A thread that reads may read again, also while a writer waits. It may not write, and a writer may
// not take the lock a second time. Each hold is given back by the thread that took it.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "platform/wait.h"

namespace oru {

class OruRWLock {
 public:
  explicit OruRWLock(const char* /*name*/ = nullptr) {}

  // Always 0.
  int32_t readerLock();
  int32_t readerUnlock();
  int32_t writerLock();
  int32_t writerUnlock();

 private:
  void AwaitTurn(bool alone) REQUIRES(mutex_);

  base::Mutex mutex_;
  platform::Condition changed_;
  uint64_t next_ticket_ GUARDED_BY(mutex_) = 0;
  uint64_t turn_ GUARDED_BY(mutex_) = 0;
  int32_t readers_ GUARDED_BY(mutex_) = 0;
  bool writer_ GUARDED_BY(mutex_) = false;
};

}  // namespace oru
