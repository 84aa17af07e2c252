#include "yn/ynext/thread/event_queue.h"

#include "yn/ynext/thread/primitives.h"

namespace kro::yn {

int32_t EventQueue::Init(const char*, uint32_t record_size, uint32_t count) {
  base::Lock hold(mutex_);
  if (ring_.IsInit()) return KRO_YN_EXT_ERROR_ALREADY_INITIALIZED;
  if (uint64_t{record_size} * count > UINT32_MAX) return KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
  record_size_ = record_size;
  aborted_ = 0;
  return ring_.Init(record_size * count);
}

void EventQueue::Destroy() {
  base::Lock hold(mutex_);
  ring_.Destroy();
}

bool EventQueue::IsInit() const {
  base::Lock hold(mutex_);
  return ring_.IsInit();
}

bool EventQueue::IsEmpty() const {
  base::Lock hold(mutex_);
  return ring_.IsEmpty();
}

int32_t EventQueue::Enqueue(const void* record, uint32_t size, uint32_t timeout_us) {
  base::Lock hold(mutex_);
  if (!IsRecordSize(size)) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  if (const int32_t result = WaitForTurn(kAbortEnqueue, timeout_us); result < 0) return result;
  has_data_.NotifyOne();
  return ring_.Write(record, size);
}

int32_t EventQueue::Dequeue(void* record, uint32_t size, uint32_t timeout_us) {
  base::Lock hold(mutex_);
  if (!IsRecordSize(size)) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  const int32_t result = WaitForTurn(kAbortDequeue, timeout_us);
  return result < 0 ? result : Take(record);
}

int32_t EventQueue::TryDequeue(void* record, uint32_t size) {
  base::Lock hold(mutex_);
  if (!IsRecordSize(size)) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  return ring_.IsEmpty() ? KRO_YN_EXT_ERROR_EMPTY : Take(record);
}

int32_t EventQueue::Abort(uint16_t sides) {
  base::Lock hold(mutex_);
  aborted_ |= sides;
  if (sides & kAbortEnqueue) has_room_.NotifyAll();
  if (sides & kAbortDequeue) has_data_.NotifyAll();
  return 0;
}

void EventQueue::ClearAbort(uint16_t sides) {
  base::Lock hold(mutex_);
  aborted_ &= ~sides;
}

bool EventQueue::IsRecordSize(uint32_t size) const {
  return ring_.IsInit() && size == record_size_;
}

int32_t EventQueue::WaitForTurn(uint16_t side, uint32_t timeout_us) {
  const bool producer = side == kAbortEnqueue;
  const auto may_go_on = [&]() REQUIRES(mutex_) {
    return (aborted_ & side) != 0 || !(producer ? ring_.IsFull() : ring_.IsEmpty());
  };
  if (!(producer ? has_room_ : has_data_).WaitUntil(mutex_, DeadlineOf(timeout_us), may_go_on)) {
    return KRO_YN_ARCH_ERROR_TIMED_OUT;
  }
  return aborted_ & side ? KRO_YN_EXT_ERROR_ABORTED : 0;
}

int32_t EventQueue::Take(void* record) {
  has_room_.NotifyOne();
  return ring_.Read(record, record_size_);
}

}  // namespace kro::yn
