// A lock for many readers or one writer. Threads get it in the order in which they ask, so neither
// side starves.
//
// A thread that holds the lock for reading may take it for reading again, even while a writer
// waits, but not for writing. A thread that holds it for writing may not take it a second time. The
// thread that takes the lock also has to release it.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "platform/wait.h"

namespace oru {

// All calls return 0.
class OruRWLock {
 public:
  explicit OruRWLock(const char* /*name*/ = nullptr) {}

  int32_t readerLock();
  int32_t readerUnlock();
  int32_t writerLock();
  int32_t writerUnlock();

 private:
  void awaitTurn(bool alone) REQUIRES(mutex_);

  base::Mutex mutex_;
  platform::Condition changed_;
  uint64_t next_ticket_ GUARDED_BY(mutex_) = 0;
  uint64_t turn_ GUARDED_BY(mutex_) = 0;
  int32_t readers_ GUARDED_BY(mutex_) = 0;
  bool writer_ GUARDED_BY(mutex_) = false;
};

}  // namespace oru
