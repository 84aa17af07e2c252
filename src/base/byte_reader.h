// Reads numbers and blocks from bytes that came from outside: packets, files, responses.
//
// A read past the end returns 0 or an empty block, and ok() is false from then on. A parser can
// therefore read a whole record and check ok() only once. Nothing is ever read outside the given
// bytes.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>

namespace base {

class ByteReader {
 public:
  explicit ByteReader(std::span<const uint8_t> bytes) : rest_(bytes) {}

  // Reads a number that begins with its most significant byte.
  template <std::unsigned_integral T>
  T Big() {
    T value = 0;
    for (uint8_t byte : Block(sizeof(T))) value = static_cast<T>(uint64_t{value} << 8 | byte);
    return value;
  }

  // Reads a number that begins with its least significant byte.
  template <std::unsigned_integral T>
  T Little() {
    T value = 0;
    int shift = 0;
    for (uint8_t byte : Block(sizeof(T))) {
      value = static_cast<T>(value | uint64_t{byte} << shift);
      shift += 8;
    }
    return value;
  }

  // Returns the next `size` bytes, or none if fewer are left.
  std::span<const uint8_t> Block(uint64_t size);

  size_t left() const { return rest_.size(); }
  bool ok() const { return ok_; }

 private:
  std::span<const uint8_t> rest_;
  bool ok_ = true;
};

}  // namespace base
