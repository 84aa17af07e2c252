// A sequence of bytes that can grow. Its memory comes from the parser core (memory.h). If there is
// no memory, the functions return false and the content stays as it was; nothing is thrown.
#pragma once

#include <cstdint>
#include <string_view>

namespace zhro {

class Buffer {
 public:
  Buffer() = default;
  ~Buffer();
  Buffer(Buffer&& other) noexcept;
  Buffer& operator=(Buffer&& other) noexcept;

  // Makes room for `capacity` bytes in all. If the buffer has to grow, it grows at least to twice
  // its size, so a long series of Append calls doesn't copy the content again and again. The new
  // room is filled with zeros.
  [[nodiscard]] bool Reserve(size_t capacity);
  // Adds bytes at the end. There is always room for one more byte after them, so the caller can put
  // a zero there. `bytes` may be a part of this buffer.
  [[nodiscard]] bool Append(std::string_view bytes);
  // Empties the buffer, but keeps its memory.
  void Clear() { size_ = 0; }

  char* data() { return data_; }
  const char* data() const { return data_; }
  size_t size() const { return size_; }
  size_t capacity() const { return capacity_; }
  std::string_view view() const { return {data_, size_}; }
  // Changes the size of the content. Callers who write into data() themselves need this. `size`
  // must not be more than capacity().
  void set_size(size_t size) { size_ = size; }

 private:
  char* data_ = nullptr;
  size_t size_ = 0;
  size_t capacity_ = 0;
};

}  // namespace zhro
