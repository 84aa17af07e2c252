// Rings of bytes, first in, first out. Not safe from several threads.
#pragma once

#include <cstdint>

#include "yn/ynext/memory/object.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

// Over storage of the caller's.
class RingBuf : public Object {
 public:
  RingBuf() = default;
  RingBuf(const RingBuf&) = delete;
  RingBuf& operator=(const RingBuf&) = delete;

  int32_t Init(void* storage, uint32_t capacity);
  void Destroy();
  void Clear() { start_ = size_ = 0; }

  bool IsFull() const { return size_ == capacity_; }
  bool IsEmpty() const { return size_ == 0; }
  uint32_t GetDataSize() const { return size_; }
  uint32_t GetFreeSize() const { return capacity_ - size_; }

  // All or nothing: KRO_YN_EXT_ERROR_RING_NO_ROOM.
  int32_t Write(const void* data, uint32_t size);
  // All or nothing: KRO_YN_EXT_ERROR_RING_NO_DATA. Null `data` drops the bytes.
  int32_t Read(void* data, uint32_t size);
  // Copies without taking. KRO_YN_EXT_ERROR_RING_NO_ROOM outside the stored bytes.
  int32_t Peek(uint32_t offset, void* data, uint32_t size) const;

  // In place: a checkout gives the next piece of free or of stored bytes, null if there is none;
  // the checkin says how much of it was used. An empty ring offers its whole storage.
  uint8_t* CheckoutForWrite(uint32_t* size);
  void CheckinForWrite(uint32_t size);
  uint8_t* CheckoutForRead(uint32_t* size);
  void CheckinForRead(uint32_t size);

 protected:
  // The place in the storage of the byte that lies `offset` after the oldest.
  uint32_t Position(uint32_t offset) const { return (uint64_t{start_} + offset) % capacity_; }

  uint8_t* storage_ = nullptr;
  uint32_t capacity_ = 0;
  uint32_t start_ = 0;
  uint32_t size_ = 0;
};

// With storage of its own.
class RingBufMemory : public RingBuf {
 public:
  explicit RingBufMemory(const KroYnAllocator* allocator) : allocator_(allocator) {}
  ~RingBufMemory() override { Destroy(); }

  int32_t Init(uint32_t capacity);
  void Destroy();
  bool IsInit() const { return storage_ != nullptr; }
  // Makes room for `extra` bytes more. A failure changes nothing.
  int32_t Expand(uint32_t extra);

 private:
  const KroYnAllocator* const allocator_;
};

}  // namespace kro::yn
