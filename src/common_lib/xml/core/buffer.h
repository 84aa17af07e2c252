// A growing run of bytes from the core's memory. Running out of memory is reported, never thrown,
// and leaves the content as it was.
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

  // Room for `capacity` bytes in all. Grows at least to twice the old capacity, so that appending
  // costs constant time on average; new room is filled with zeros.
  [[nodiscard]] bool Reserve(size_t capacity);
  // Leaves room for a terminating zero byte behind the content. `bytes` may lie in this buffer.
  [[nodiscard]] bool Append(std::string_view bytes);
  void Clear() { size_ = 0; }  // keeps the room

  char* data() { return data_; }
  const char* data() const { return data_; }
  size_t size() const { return size_; }
  size_t capacity() const { return capacity_; }
  std::string_view view() const { return {data_, size_}; }
  // For who writes into data() himself; at most capacity().
  void set_size(size_t size) { size_ = size; }

 private:
  char* data_ = nullptr;
  size_t size_ = 0;
  size_t capacity_ = 0;
};

}  // namespace zhro
