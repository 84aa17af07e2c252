// Gives the parser the characters of a JSON text one by one. The text is in memory, or a callback
// provides it.
//
// At the end of the text, or when the callback fails, the stream returns zeros. JSON has no rule
// that accepts a zero, so the parser needs no check for the end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace kro::Json {

class InputStream {
 public:
  // The callback, which stores the next character in `next`. At the end of the text it stores
  // nothing. It returns 0 or more, or a negative code if it fails. The parser asks for no
  // characters after the JSON value, except for one if the value is a number.
  using Provider = int32_t (*)(char& next, void* user_data);

  InputStream(Provider provider, void* user_data) : provider_(provider), user_data_(user_data) {}
  explicit InputStream(std::string_view text)
      : next_(text.data()), end_(text.data() + text.size()) {}
  InputStream(const InputStream&) = delete;
  InputStream& operator=(const InputStream&) = delete;

  // Takes the next character and returns it as a number from 0 to 255.
  int32_t getChar() {
    if (next_ == end_) Provide();
    return static_cast<unsigned char>(*next_++);
  }
  // Puts the last character back: the next getChar returns it again.
  void unGetChar() { next_--; }
  // Returns the result of the callback's last call.
  int32_t getResult() const { return result_; }

  void skipWhiteSpace() {
    int32_t c;
    do {
      c = getChar();
    } while (c == ' ' || c == '\t' || c == '\n' || c == '\r');
    unGetChar();
  }
  // Skips whitespace. If the next character is `c`, takes it and returns true.
  bool expect(char c) {
    skipWhiteSpace();
    if (*next_ != c) return false;
    ++next_;
    return true;
  }
  // Takes the characters of `word`. Returns false at the first character that differs, which is not
  // taken.
  bool match(std::string_view word);

  // Returns the next characters without taking them: as many as are in memory, but at least one.
  // Calls the callback only if there are none in memory.
  std::string_view atHand() {
    if (next_ == end_) Provide();
    return {next_, end_};
  }
  // Takes `count` of the characters that atHand has returned.
  void skip(size_t count) { next_ += count; }

 private:
  // Gets one more character from the callback, or a zero if there is none.
  void Provide();

  Provider provider_ = nullptr;
  void* user_data_ = nullptr;
  int32_t result_ = 0;
  char provided_ = '\0';  // the last character from the callback
  const char* next_ = nullptr;
  const char* end_ = nullptr;
};

}  // namespace kro::Json
