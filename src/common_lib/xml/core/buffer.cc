#include "common_lib/xml/core/buffer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common_lib/xml/core/memory.h"

namespace zhro {

Buffer::~Buffer() { zHroMemFree(data_); }

Buffer::Buffer(Buffer&& other) noexcept
    : data_(std::exchange(other.data_, nullptr)),
      size_(std::exchange(other.size_, 0)),
      capacity_(std::exchange(other.capacity_, 0)) {}

Buffer& Buffer::operator=(Buffer&& other) noexcept {
  std::swap(data_, other.data_);
  std::swap(size_, other.size_);
  std::swap(capacity_, other.capacity_);
  return *this;
}

bool Buffer::Reserve(size_t capacity) {
  if (capacity <= capacity_) return true;
  capacity = std::max(capacity, 2 * capacity_);
  auto* data = static_cast<char*>(zHroMemAlloc(capacity));
  if (!data) return false;
  if (capacity_ > 0) memcpy(data, data_, capacity_);
  memset(data + capacity_, 0, capacity - capacity_);
  zHroMemFree(data_);
  data_ = data;
  capacity_ = capacity;
  return true;
}

bool Buffer::Append(std::string_view bytes) {
  const size_t needed = size_ + bytes.size() + 1;
  if (needed > capacity_) {
    // `bytes` may be in this buffer's memory, which Reserve frees. They are if their offset is
    // smaller than the capacity. If they are before that memory, the offset wraps and is very
    // large.
    const uintptr_t offset =
        reinterpret_cast<uintptr_t>(bytes.data()) - reinterpret_cast<uintptr_t>(data_);
    const bool own = offset < capacity_;
    if (!Reserve(needed)) return false;
    if (own) bytes = {data_ + offset, bytes.size()};
  }
  if (!bytes.empty()) memmove(data_ + size_, bytes.data(), bytes.size());
  size_ += bytes.size();
  return true;
}

}  // namespace zhro
