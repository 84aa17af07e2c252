// Writes numbers, blocks and texts into a buffer: the mirror of ByteReader.
//
// If something doesn't fit, neither that nor anything after it is written, and ok() is false from
// then on. The caller can therefore write a whole record and check ok() only once. Nothing is ever
// written outside the buffer.
//
// size() includes what didn't fit. To measure a record, call the function that writes it with a
// ByteWriter that has no buffer.
#pragma once

#include <algorithm>
#include <charconv>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <span>
#include <string_view>
#include <type_traits>

#include "base/bytes.h"

namespace base {

class ByteWriter {
 public:
  ByteWriter() = default;
  explicit ByteWriter(std::span<uint8_t> buffer) : buffer_(buffer) {}
  explicit ByteWriter(std::span<char> buffer) : buffer_(AsWritableBytes(buffer)) {}

  // Writes a number, beginning with its most significant byte. Every caller spells out the width:
  // Big<uint16_t>(port).
  template <std::unsigned_integral T>
  void Big(std::type_identity_t<T> value) {
    size_t shift = 8 * sizeof(T);
    for (uint8_t& byte : Take(sizeof(T))) byte = static_cast<uint8_t>(value >> (shift -= 8));
  }

  // Writes a number, beginning with its least significant byte. Every caller spells out the width.
  template <std::unsigned_integral T>
  void Little(std::type_identity_t<T> value) {
    uint64_t rest = value;
    for (uint8_t& byte : Take(sizeof(T))) {
      byte = static_cast<uint8_t>(rest);
      rest >>= 8;
    }
  }

  void Block(std::span<const uint8_t> bytes) {
    const std::span<uint8_t> room = Take(bytes.size());
    std::copy_n(bytes.begin(), room.size(), room.begin());
  }
  void Zeros(size_t count) { std::ranges::fill(Take(count), 0); }

  // Writes the texts one after the other, without a terminating zero.
  void Text(const std::convertible_to<std::string_view> auto&... texts) {
    (Block(AsBytes(texts)), ...);
  }
  void Decimal(std::integral auto number) {
    char digits[20];
    Text(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
  }

  // Returns the size of everything written so far, including what didn't fit.
  size_t size() const { return size_; }
  // Returns whether everything has fitted so far.
  bool ok() const { return size_ <= buffer_.size(); }
  // Returns what has been written, or nothing if something didn't fit.
  std::span<uint8_t> written() const { return buffer_.first(ok() ? size_ : 0); }

 private:
  std::span<uint8_t> Take(size_t count) {
    size_ += count;
    return ok() ? buffer_.subspan(size_ - count, count) : std::span<uint8_t>();
  }

  std::span<uint8_t> buffer_;
  size_t size_ = 0;
};

// Replaces the contents of the string or vector `out` with what `write(ByteWriter&)` writes.
// `write` runs twice: first to measure, so that one allocation is enough.
void WriteAll(auto& out, const auto& write) {
  ByteWriter measure;
  write(measure);
  out.resize(measure.size());
  ByteWriter writer{std::span(out)};
  write(writer);
}

}  // namespace base
