#include "http/header/response_header.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "http/http_error.h"

namespace {

// Takes a part of the version number off the front of `text`. Returns false if there is none.
bool TakeNumber(std::string_view& text, int32_t& number) {
  uint16_t value = 0;  // unsigned, so that a "-" is refused
  const auto read = std::from_chars(text.data(), text.data() + text.size(), value);
  if (read.ec != std::errc()) return false;
  number = value;
  text.remove_prefix(static_cast<size_t>(read.ptr - text.data()));
  return true;
}

bool TakeText(std::string_view& text, std::string_view expected) {
  if (!text.starts_with(expected)) return false;
  text.remove_prefix(expected.size());
  return true;
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// Returns `text` without its last character if that is a carriage return.
std::string_view WithoutReturn(std::string_view text) {
  if (text.ends_with('\r')) text.remove_suffix(1);
  return text;
}

// Returns `text` up to the end of its first field. Lines that begin with a blank still belong to
// the field.
std::string_view FieldUpToItsEnd(std::string_view text) {
  for (size_t feed = text.find('\n'); feed != text.npos; feed = text.find('\n', feed + 1)) {
    const std::string_view next = text.substr(feed + 1, 1);
    if (next != " " && next != "\t") return WithoutReturn(text.substr(0, feed));
  }
  return text;
}

}  // namespace

int32_t kroHttpParseStatusLine(const char* line, uint32_t length, int32_t* major, int32_t* minor,
                               int32_t* status, const char** reason, uint32_t* reason_length) {
  if (line == nullptr) return http::kBadStatusLine;
  if (major == nullptr || minor == nullptr || status == nullptr || reason == nullptr ||
      reason_length == nullptr) {
    return http::kBadParserArgument;
  }
  *major = 0;
  *minor = 0;
  const std::string_view text(line, length);
  std::string_view rest = text;
  int32_t versions[2];
  if (!TakeText(rest, "HTTP/") || !TakeNumber(rest, versions[0]) || !TakeText(rest, ".") ||
      !TakeNumber(rest, versions[1]) || !TakeText(rest, " ")) {
    return http::kBadStatusLine;
  }
  const std::string_view digits = rest.substr(0, 3);
  const size_t feed = rest.find('\n');
  if (digits.size() < 3 || !std::ranges::all_of(digits, IsDigit) || feed == rest.npos) {
    return http::kBadStatusLine;
  }
  const std::string_view phrase = WithoutReturn(rest.substr(3, feed - 3));
  *major = versions[0];
  *minor = versions[1];
  std::from_chars(digits.data(), digits.data() + 3, *status);
  *reason = phrase.data();
  *reason_length = static_cast<uint32_t>(phrase.size());
  return static_cast<int32_t>(text.size() - rest.size() + feed + 1);
}

int32_t kroHttpParseResponseHeader(const char* header, uint32_t length, const char* name,
                                   const char** value, uint32_t* value_length) {
  if (header == nullptr) return http::kBadStatusLine;
  if (name == nullptr || value == nullptr || value_length == nullptr) {
    return http::kBadParserArgument;
  }
  std::string_view rest(header, length);
  const auto found = http::TakeField(rest, name);
  if (!found) return http::kNoSuchField;
  *value = found->empty() ? nullptr : found->data();
  *value_length = static_cast<uint32_t>(found->size());
  return found->empty() ? 0 : static_cast<int32_t>(length - rest.size());
}

namespace http {

std::optional<std::string_view> TakeField(std::string_view& rest, std::string_view name) {
  while (!rest.empty()) {
    if (base::StartsWithIgnoringCase(rest, name) && rest.substr(name.size()).starts_with(':')) {
      const std::string_view value = FieldUpToItsEnd(rest.substr(name.size() + 1));
      rest.remove_prefix(name.size() + 1 + value.size());
      return base::SkipWhiteSpace(value);
    }
    rest.remove_prefix(std::min(rest.find('\n'), rest.size() - 1) + 1);
  }
  return std::nullopt;
}

}  // namespace http
