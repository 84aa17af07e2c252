#include "base/text.h"

#include <algorithm>

namespace base {
namespace {

constexpr std::string_view kWhiteSpace = " \t\n\v\f\r";

char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

}  // namespace

void CopyTerminated(std::span<char> field, std::string_view text) {
  if (field.empty()) return;
  CopyPadded(field.first(field.size() - 1), text);
  field.back() = '\0';
}

void CopyPadded(std::span<char> field, std::string_view text) {
  text = text.substr(0, field.size());
  std::fill(std::copy(text.begin(), text.end(), field.begin()), field.end(), '\0');
}

std::string_view FieldText(std::span<const char> field) {
  return {field.data(),
          static_cast<size_t>(std::find(field.begin(), field.end(), '\0') - field.begin())};
}

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, Lower, Lower);
}

bool StartsWithIgnoringCase(std::string_view text, std::string_view start) {
  return EqualIgnoringCase(text.substr(0, start.size()), start);
}

std::string_view SkipWhiteSpace(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(kWhiteSpace), text.size()));
}

std::string_view TrimWhiteSpace(std::string_view text) {
  return SkipWhiteSpace(text.substr(0, text.find_last_not_of(kWhiteSpace) + 1));
}

std::string_view TakeUntil(std::string_view* text, char separator) {
  const std::string_view part = text->substr(0, text->find(separator));
  text->remove_prefix(std::min(part.size() + 1, text->size()));
  return part;
}

}  // namespace base
