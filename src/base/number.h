// Parses integers from untrusted text. A number consists of digits, and may begin with "-" if its
// type is signed. White space, "+" and "0x" are not accepted, nor is a number that doesn't fit its
// type.
#pragma once

#include <charconv>
#include <concepts>
#include <optional>
#include <string_view>

namespace base {

// Returns the number that `text` begins with, and removes it from `text`. Returns nothing and
// leaves `text` as it is if there is no number.
template <std::integral T>
std::optional<T> TakeNumber(std::string_view* text, int radix = 10) {
  T value;
  const auto [end, error] =
      std::from_chars(text->data(), text->data() + text->size(), value, radix);
  if (error != std::errc()) return std::nullopt;
  text->remove_prefix(end - text->data());
  return value;
}

// Returns the number that `text` consists of, or nothing if `text` is anything else.
template <std::integral T>
std::optional<T> ParseNumber(std::string_view text, int radix = 10) {
  const std::optional<T> value = TakeNumber<T>(&text, radix);
  return text.empty() ? value : std::nullopt;
}

}  // namespace base
