#include "dreb/base/rw_lock.h"

namespace oru {
namespace {

// How many times this thread holds any of the locks for reading. A count for each lock would need a
// list.
thread_local int32_t reads_of_this_thread = 0;

}  // namespace

int32_t OruRWLock::readerLock() {
  base::Lock hold(mutex_);
  if (reads_of_this_thread++ > 0) {
    // A writer in the queue may be waiting for this very thread.
    while (writer_) changed_.Wait(mutex_);
  } else {
    awaitTurn(false);
  }
  ++readers_;
  return 0;
}

int32_t OruRWLock::readerUnlock() {
  base::Lock hold(mutex_);
  --reads_of_this_thread;
  if (--readers_ == 0) changed_.NotifyAll();
  return 0;
}

int32_t OruRWLock::writerLock() {
  base::Lock hold(mutex_);
  awaitTurn(true);
  writer_ = true;
  return 0;
}

int32_t OruRWLock::writerUnlock() {
  base::Lock hold(mutex_);
  writer_ = false;
  changed_.NotifyAll();
  return 0;
}

void OruRWLock::awaitTurn(bool alone) {
  const uint64_t ticket = next_ticket_++;
  while (turn_ != ticket || writer_ || (alone && readers_ > 0)) changed_.Wait(mutex_);
  if (++turn_ != next_ticket_) changed_.NotifyAll();
}

}  // namespace oru
