#include "yn/ynext/memory/ring_buf.h"

#include <algorithm>
#include <cstring>

#include "yn/ynext/panic.h"

namespace kro::yn {

int32_t RingBuf::Init(void* storage, uint32_t capacity) {
  KRO_YN_ASSERT(storage_ == nullptr);
  KRO_YN_ASSERT(storage != nullptr);
  KRO_YN_ASSERT(capacity > 0);
  storage_ = static_cast<uint8_t*>(storage);
  capacity_ = capacity;
  Clear();
  return 0;
}

void RingBuf::Destroy() {
  storage_ = nullptr;
  capacity_ = 0;
  Clear();
}

int32_t RingBuf::Write(const void* data, uint32_t size) {
  if (size > GetFreeSize()) return KRO_YN_EXT_ERROR_RING_NO_ROOM;
  for (uint32_t done = 0, piece = 0; done < size; done += piece) {
    uint8_t* room = CheckoutForWrite(&piece);
    piece = std::min(piece, size - done);
    memcpy(room, static_cast<const uint8_t*>(data) + done, piece);
    CheckinForWrite(piece);
  }
  return 0;
}

int32_t RingBuf::Read(void* data, uint32_t size) {
  if (size == 0) return 0;
  if (size > size_) return KRO_YN_EXT_ERROR_RING_NO_DATA;
  if (data != nullptr) Peek(0, data, size);
  CheckinForRead(size);
  return 0;
}

int32_t RingBuf::Peek(uint32_t offset, void* data, uint32_t size) const {
  KRO_YN_ASSERT(data != nullptr);
  KRO_YN_ASSERT(size > 0);
  if (offset >= size_ || size > size_ - offset) return KRO_YN_EXT_ERROR_RING_NO_ROOM;
  const uint32_t position = Position(offset);
  const uint32_t before_end = std::min(size, capacity_ - position);
  memcpy(data, storage_ + position, before_end);
  memcpy(static_cast<uint8_t*>(data) + before_end, storage_, size - before_end);
  return 0;
}

uint8_t* RingBuf::CheckoutForWrite(uint32_t* size) {
  KRO_YN_ASSERT(size != nullptr);
  if (IsFull()) return nullptr;
  if (IsEmpty()) Clear();
  const uint32_t position = Position(size_);
  *size = std::min(GetFreeSize(), capacity_ - position);
  return storage_ + position;
}

void RingBuf::CheckinForWrite(uint32_t size) {
  KRO_YN_ASSERT(size <= GetFreeSize());
  size_ += size;
}

uint8_t* RingBuf::CheckoutForRead(uint32_t* size) {
  if (IsEmpty()) return nullptr;
  *size = std::min(size_, capacity_ - start_);
  return storage_ + start_;
}

void RingBuf::CheckinForRead(uint32_t size) {
  KRO_YN_ASSERT(size <= size_);
  if (size > 0) start_ = Position(size);
  size_ -= size;
}

int32_t RingBufMemory::Init(uint32_t capacity) {
  void* storage = allocator_->Allocate(capacity);
  return storage != nullptr ? RingBuf::Init(storage, capacity) : KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
}

void RingBufMemory::Destroy() {
  allocator_->Free(storage_);
  RingBuf::Destroy();
}

int32_t RingBufMemory::Expand(uint32_t extra) {
  if (extra > UINT32_MAX - capacity_) return KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
  void* storage = allocator_->Reallocate(storage_, capacity_ + extra);
  if (storage == nullptr) return KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
  storage_ = static_cast<uint8_t*>(storage);
  if (const uint32_t before_end = capacity_ - start_; size_ > before_end) {
    memmove(storage_ + start_ + extra, storage_ + start_, before_end);
    start_ += extra;
  }
  capacity_ += extra;
  return 0;
}

}  // namespace kro::yn
