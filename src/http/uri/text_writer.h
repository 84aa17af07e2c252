// Writes texts one after the other into a buffer, or without one only measures them. So one
// function first tells the size of what it writes, and then writes it.
#pragma once

#include <charconv>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string_view>
#include <type_traits>

namespace http {

class TextWriter {
 public:
  TextWriter() = default;
  // `out` has room for all that comes.
  explicit TextWriter(char* out) : out_(out) {}

  void Put(const std::convertible_to<std::string_view> auto&... texts) { (PutText(texts), ...); }
  void PutNumber(uint64_t number) {
    char digits[20];
    PutText({digits, std::to_chars(digits, std::end(digits), number).ptr});
  }
  // As bytes, the lowest first.
  template <std::unsigned_integral T>
  void PutLittle(std::type_identity_t<T> number) {
    char bytes[sizeof(T)];
    for (size_t i = 0; i < sizeof(T); i++) bytes[i] = static_cast<char>(number >> 8 * i);
    PutText({bytes, sizeof(T)});
  }

  size_t size() const { return size_; }

 private:
  void PutText(std::string_view text) {
    if (out_ != nullptr) text.copy(out_ + size_, text.size());
    size_ += text.size();
  }

  char* out_ = nullptr;
  size_t size_ = 0;
};

// Makes the string `out` what `write(TextWriter&)` puts, in one allocation. `write` runs twice.
void WriteText(auto& out, const auto& write) {
  TextWriter measure;
  write(measure);
  out.resize(measure.size());
  TextWriter writer(out.data());
  write(writer);
}

}  // namespace http
