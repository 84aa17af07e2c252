// Rings of bytes: what was written first is read first. One thread at a time uses a ring.
#pragma once

#include <cstdint>

#include "yn/ynext/memory/object.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

// A ring in the caller's memory.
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

  // Writes all the data. If there is not enough room, it writes nothing and returns
  // KRO_YN_EXT_ERROR_RING_NO_ROOM.
  int32_t Write(const void* data, uint32_t size);
  // Reads `size` bytes and removes them. If there are fewer, it reads nothing and returns
  // KRO_YN_EXT_ERROR_RING_NO_DATA. A null `data` only removes them.
  int32_t Read(void* data, uint32_t size);
  // Copies `size` bytes from `offset` on and leaves them in the ring. Returns
  // KRO_YN_EXT_ERROR_RING_NO_ROOM if the ring doesn't hold all of them.
  int32_t Peek(uint32_t offset, void* data, uint32_t size) const;

  // ---- Access without a copy

  // Returns the next free piece of the storage and its size, or null if the ring is full. An empty
  // ring offers its whole storage as one piece.
  uint8_t* CheckoutForWrite(uint32_t* size);
  // Adds the `size` bytes that the caller has written into the piece from CheckoutForWrite.
  void CheckinForWrite(uint32_t size);
  // Returns the address of the oldest bytes, and stores in `size` how many bytes are in one piece
  // there. Returns null if the ring is empty.
  uint8_t* CheckoutForRead(uint32_t* size);
  // Removes the `size` oldest bytes, which the caller has used.
  void CheckinForRead(uint32_t size);

 protected:
  // Returns the position in the storage of the byte that is `offset` bytes after the oldest.
  uint32_t Position(uint32_t offset) const { return (uint64_t{start_} + offset) % capacity_; }

  uint8_t* storage_ = nullptr;
  uint32_t capacity_ = 0;
  uint32_t start_ = 0;
  uint32_t size_ = 0;
};

// A ring that allocates its memory.
class RingBufMemory : public RingBuf {
 public:
  explicit RingBufMemory(const KroYnAllocator* allocator) : allocator_(allocator) {}
  ~RingBufMemory() override { Destroy(); }

  int32_t Init(uint32_t capacity);
  void Destroy();
  bool IsInit() const { return storage_ != nullptr; }
  // Makes the ring larger by `extra` bytes. If that fails, nothing changes.
  int32_t Expand(uint32_t extra);

 private:
  const KroYnAllocator* const allocator_;
};

}  // namespace kro::yn
