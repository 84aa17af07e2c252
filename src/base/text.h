// String helpers. Some of them work on fields: arrays of a fixed size that hold a text, as in the
// system's records.
#pragma once

#include <span>
#include <string_view>

namespace base {

// Copies as much of `text` as fits into `field` and fills the rest with zeros. At least one zero
// always follows the text.
void CopyTerminated(std::span<char> field, std::string_view text);

// Copies as much of `text` as fits into `field` and fills the rest with zeros. No zero follows a
// text that fills the whole field.
void CopyPadded(std::span<char> field, std::string_view text);

// Returns the text in a field. It ends before the first zero byte, or with the field.
std::string_view FieldText(std::span<const char> field);

// Compares two texts without regard to the case of ASCII letters. The locale doesn't matter.
bool EqualIgnoringCase(std::string_view a, std::string_view b);
// Returns whether `text` begins with `start`, without regard to the case of ASCII letters.
bool StartsWithIgnoringCase(std::string_view text, std::string_view start);

// Returns `text` without the white space at its beginning.
std::string_view SkipWhiteSpace(std::string_view text);
// Returns `text` without the white space at its beginning and at its end.
std::string_view TrimWhiteSpace(std::string_view text);

// Returns a host name without the dot at its end: "example.org." names the same host as
// "example.org".
constexpr std::string_view WithoutLastDot(std::string_view host) {
  return host.substr(0, host.size() - host.ends_with('.'));
}

// Removes the part before the first `separator` from `text` and returns it. The separator is
// removed too. If there is no separator, all of `text` is removed and returned.
std::string_view TakeUntil(std::string_view* text, char separator);

}  // namespace base
