// The characters of a JSON text, one after the other.
//
// Behind the end of the text, and after a failure of what provides it, come NUL characters: no rule
// of the grammar takes one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace kro::Json {

class InputStream {
 public:
  // Stores the next character and returns 0 or more, or returns a negative code. At the end of the
  // text it stores nothing. It is never asked for more than the parser needs.
  using Provider = int32_t (*)(char& next, void* user_data);

  InputStream(Provider provider, void* user_data) : provider_(provider), user_data_(user_data) {}
  explicit InputStream(std::string_view text)
      : next_(text.data()), end_(text.data() + text.size()) {}
  InputStream(const InputStream&) = delete;
  InputStream& operator=(const InputStream&) = delete;

  // The next character, 0 to 255.
  int32_t getChar() {
    if (next_ == end_) Provide();
    return static_cast<unsigned char>(*next_++);
  }
  // Hands out the last character once more.
  void unGetChar() { next_--; }
  // What the provider last returned.
  int32_t getResult() const { return result_; }

  void skipWhiteSpace() {
    int32_t c;
    do {
      c = getChar();
    } while (c == ' ' || c == '\t' || c == '\n' || c == '\r');
    unGetChar();
  }
  // Skips whitespace and takes the next character if it is `c`.
  bool expect(char c) {
    skipWhiteSpace();
    if (*next_ != c) return false;
    ++next_;
    return true;
  }
  // Takes the characters of `word`, up to the first that differs.
  bool match(std::string_view word);

  // The next characters, as many as there are without asking the provider again: at least one.
  std::string_view atHand() {
    if (next_ == end_) Provide();
    return {next_, end_};
  }
  void skip(size_t count) { next_ += count; }

 private:
  void Provide();

  Provider provider_ = nullptr;
  void* user_data_ = nullptr;
  int32_t result_ = 0;
  char provided_ = '\0';
  const char* next_ = nullptr;
  const char* end_ = nullptr;
};

}  // namespace kro::Json
