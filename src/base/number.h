// Whole numbers out of texts that came from outside: digits, with "-" before them for a signed
// type. No white space, no "+", no "0x". Nothing for a number that the type can't hold.
#pragma once

#include <charconv>
#include <concepts>
#include <optional>
#include <string_view>

namespace base {

// Takes the number off the front of `text`, which stays as it is if there is none.
template <std::integral T>
std::optional<T> TakeNumber(std::string_view* text, int radix = 10) {
  T value;
  const auto [end, error] =
      std::from_chars(text->data(), text->data() + text->size(), value, radix);
  if (error != std::errc()) return std::nullopt;
  text->remove_prefix(end - text->data());
  return value;
}

// All of `text` is the number.
template <std::integral T>
std::optional<T> ParseNumber(std::string_view text, int radix = 10) {
  const std::optional<T> value = TakeNumber<T>(&text, radix);
  return text.empty() ? value : std::nullopt;
}

}  // namespace base
