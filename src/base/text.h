// Texts: in fields of a fixed size, as the system's records and interfaces have them; compared
// without regard to case; without leading white space.
#pragma once

#include <span>
#include <string_view>

namespace base {

// Copies as much of `text` as fits with a zero byte after it, and fills the rest with zeros.
void CopyTerminated(std::span<char> field, std::string_view text);

// Copies as much of `text` as fits and fills the rest with zeros. A text that fills the field is
// not terminated.
void CopyPadded(std::span<char> field, std::string_view text);

// The text in a field: up to its first zero byte, or the whole field.
std::string_view FieldText(std::span<const char> field);

// Only the letters of ASCII have a case, whatever the locale.
bool EqualIgnoringCase(std::string_view a, std::string_view b);
bool StartsWithIgnoringCase(std::string_view text, std::string_view start);

// `text` from its first character on that is no white space.
std::string_view SkipWhiteSpace(std::string_view text);
// The same at both ends.
std::string_view TrimWhiteSpace(std::string_view text);

// Takes what stands before the first `separator`, or all, off `text`. The separator goes too.
std::string_view TakeUntil(std::string_view* text, char separator);

}  // namespace base
