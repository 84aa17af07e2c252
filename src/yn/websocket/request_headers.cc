#include "yn/websocket/request_headers.h"

#include <algorithm>
#include <cstring>

#include "yn/websocket/websocket_error.h"

namespace KroYnWebSocket {
namespace {

constexpr size_t kMostSet = 32;
constexpr size_t kMostAdded = 31;
constexpr size_t kLongestText = 2048;

std::string_view Text(const char* text) {
  return text == nullptr ? std::string_view() : std::string_view(text, strnlen(text, kLongestText));
}

}  // namespace

int32_t RequestHeaders::Append(Lines& lines, std::string_view name, std::string_view value) {
  if (name.empty() || value.empty() || BreaksLine(name) || BreaksLine(value)) {
    return KRO_YN_WEBSOCKET_ERROR_INVALID_ARGUMENT;
  }
  lines.emplace_back(name, value);
  return 0;
}

int32_t RequestHeaders::Set(std::span<const char* const> names,
                            std::span<const char* const> values) {
  if (names.size() > kMostSet) return KRO_YN_WEBSOCKET_ERROR_TOO_MANY_HEADERS;
  base::Lock hold(lock_);
  lines_.clear();
  Lines fresh(lines_.get_allocator());
  for (size_t i = 0; i < names.size(); ++i) {
    if (const int32_t result = Append(fresh, Text(names[i]), Text(values[i]))) return result;
  }
  lines_.swap(fresh);
  return 0;
}

int32_t RequestHeaders::Add(std::string_view name, std::string_view value) {
  base::Lock hold(lock_);
  if (lines_.size() >= kMostAdded) return KRO_YN_WEBSOCKET_ERROR_TOO_MANY_HEADERS;
  return Append(lines_, name, value);
}

int32_t RequestHeaders::Remove(std::string_view name) {
  base::Lock hold(lock_);
  const auto found = std::ranges::find(lines_, name, &Lines::value_type::first);
  if (found == lines_.end()) return KRO_YN_WEBSOCKET_ERROR_NO_SUCH_HEADER;
  lines_.erase(found);
  return 0;
}

void RequestHeaders::Write(base::ByteWriter& out) const {
  base::Lock hold(lock_);
  for (const auto& [name, value] : lines_) out.Text(name, ": ", value, "\r\n");
}

}  // namespace KroYnWebSocket
