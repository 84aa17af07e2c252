// Writes texts one after the other into a buffer, or without one only measures them. So one
// function first tells the size of what it writes, and then writes it.
#pragma once

#include <charconv>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string_view>

namespace http {

class TextWriter {
 public:
  TextWriter() = default;
  // `out` has room for all that comes.
  explicit TextWriter(char* out) : out_(out) {}

  void Put(std::string_view text) {
    if (out_ != nullptr) text.copy(out_ + size_, text.size());
    size_ += text.size();
  }
  void PutNumber(uint64_t number, int base = 10) {
    char digits[20];
    Put({digits, std::to_chars(digits, std::end(digits), number, base).ptr});
  }

  size_t size() const { return size_; }

 private:
  char* out_ = nullptr;
  size_t size_ = 0;
};

}  // namespace http
