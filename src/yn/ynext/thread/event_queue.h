// A queue of records that all have the same size. Any number of threads may put records in and take
// them out. Records are copied as bytes.
//
// Time limits are in microseconds, and 0 means none. A call that runs out of time returns
// KRO_YN_ARCH_ERROR_TIMED_OUT.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "platform/wait.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/memory/ring_buf.h"

namespace kro::yn {

class EventQueue : public Object {
 public:
  static constexpr uint16_t kAbortEnqueue = 1;
  static constexpr uint16_t kAbortDequeue = 2;
  static constexpr uint16_t kAbortBoth = kAbortEnqueue | kAbortDequeue;

  explicit EventQueue(const KroYnAllocator* allocator) : ring_(allocator) {}

  // Makes room for `count` records. The name isn't used.
  int32_t Init(const char* name, uint32_t record_size, uint32_t count);
  // Frees the records. No thread may be waiting in the queue.
  void Destroy();
  bool IsInit() const;
  bool IsEmpty() const;

  // Appends a record, and waits while the queue is full. Returns KRO_YN_EXT_ERROR_INVALID_ARGUMENT
  // if `size` is not the size of the queue's records, or if Init hasn't been called. Returns
  // KRO_YN_EXT_ERROR_ABORTED while this side is aborted, even if there is room.
  int32_t Enqueue(const void* record, uint32_t size, uint32_t timeout_us);
  // Takes the oldest record, and waits while the queue is empty. Its errors are those of Enqueue:
  // it returns KRO_YN_EXT_ERROR_ABORTED while its side is aborted, even if there are records.
  int32_t Dequeue(void* record, uint32_t size, uint32_t timeout_us);
  // Takes the oldest record without waiting, even while the queue is aborted. Returns
  // KRO_YN_EXT_ERROR_EMPTY if there is none.
  int32_t TryDequeue(void* record, uint32_t size);

  // Ends the calls that are waiting on the given sides, and refuses further calls there until
  // ClearAbort. `sides` is kAbortEnqueue, kAbortDequeue or kAbortBoth. The records stay in the
  // queue.
  int32_t Abort(uint16_t sides);
  void ClearAbort(uint16_t sides);

 private:
  bool IsRecordSize(uint32_t size) const REQUIRES(mutex_);
  int32_t WaitForTurn(uint16_t side, uint32_t timeout_us) REQUIRES(mutex_);
  int32_t Take(void* record) REQUIRES(mutex_);

  mutable base::Mutex mutex_;
  platform::Condition has_data_;
  platform::Condition has_room_;
  RingBufMemory ring_ GUARDED_BY(mutex_);
  uint32_t record_size_ GUARDED_BY(mutex_) = 0;
  uint16_t aborted_ GUARDED_BY(mutex_) = 0;
};

}  // namespace kro::yn
