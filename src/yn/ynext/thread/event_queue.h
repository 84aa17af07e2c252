// A bounded queue of records of one size, for any number of producers and consumers. Records are
// copied as bytes. Time-outs are microseconds, 0 for none; one that runs out gives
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

  int32_t Init(const char* name, uint32_t record_size, uint32_t count);
  // Nobody may wait in it any more.
  void Destroy();
  bool IsInit() const;
  bool IsEmpty() const;

  // KRO_YN_EXT_ERROR_INVALID_ARGUMENT for another size than the queue's, and without Init.
  // KRO_YN_EXT_ERROR_ABORTED on an aborted side, even if it could go on.
  int32_t Enqueue(const void* record, uint32_t size, uint32_t timeout_us);
  int32_t Dequeue(void* record, uint32_t size, uint32_t timeout_us);
  // Does not mind aborts. KRO_YN_EXT_ERROR_EMPTY.
  int32_t TryDequeue(void* record, uint32_t size);

  // Wakes those who wait on these sides, and refuses them until ClearAbort. Records stay.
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
