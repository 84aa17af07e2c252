// A sequence of bytes on the engine's heap, in a block of exactly its size.
//
// Nothing here throws. If there isn't enough memory, a call returns kNoMemory and leaves the buffer
// unchanged. The bytes to assign or append may be in the buffer itself. An empty buffer has no
// block, so its data() is null.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "dreb/base/heap.h"

namespace oru {

class OruBuffer {
 public:
  OruBuffer() = default;
  // The copy is empty if there is no memory for it.
  OruBuffer(const OruBuffer& other) { assign(other); }
  // The buffer keeps its old bytes if there is no memory for the new ones.
  OruBuffer& operator=(const OruBuffer& other) {
    assign(other);
    return *this;
  }
  ~OruBuffer() { OruHeap::free(begin_); }

  int32_t assign(const OruBuffer& other) { return assign(other.data(), other.size()); }
  int32_t assign(const void* first, const void* last) { return assign(first, span(first, last)); }
  int32_t assign(const void* data, size_t size) { return replaceFrom(0, data, size); }
  int32_t append(const void* first, const void* last) { return append(first, span(first, last)); }
  int32_t append(const void* data, size_t size) { return replaceFrom(size_, data, size); }
  // The values of added bytes are undefined.
  int32_t resize(uint64_t size);
  // Formats a text as printf does, and replaces the buffer's bytes with it and its terminator.
  [[gnu::format(printf, 2, 3)]] int32_t format(const char* format, ...);
  // Formats a text as vprintf does, and replaces the buffer's bytes with it and its terminator.
  int32_t vformat(const char* format, va_list arguments);

  void swap(OruBuffer& other) {
    std::swap(begin_, other.begin_);
    std::swap(size_, other.size_);
  }
  // Empties the buffer and returns its block, which the caller has to free with OruHeap::free.
  uint8_t* detach() {
    size_ = 0;
    return std::exchange(begin_, nullptr);
  }

  uint8_t* data() { return begin_; }
  const uint8_t* data() const { return begin_; }
  uint8_t* begin() { return begin_; }
  const uint8_t* begin() const { return begin_; }
  uint8_t* end() { return begin_ + size_; }
  const uint8_t* end() const { return begin_ + size_; }
  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  // The text that `format` has written.
  const char* c_str() const { return reinterpret_cast<const char*>(begin_); }

 private:
  static size_t span(const void* first, const void* last) {
    return static_cast<const char*>(last) - static_cast<const char*>(first);
  }
  int32_t replaceFrom(size_t kept, const void* data, size_t size);

  uint8_t* begin_ = nullptr;
  size_t size_ = 0;
};

}  // namespace oru
