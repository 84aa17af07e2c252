#include "http/header/response_block.h"

#include <algorithm>
#include <new>

#include "http/http_error.h"

namespace http {
namespace {

constexpr size_t kStep = 1500;

}  // namespace

int32_t ResponseBlock::Take(std::string_view& received, int32_t size_limit) {
  const size_t limit = static_cast<uint32_t>(size_limit);
  while (!received.empty() && !complete_) {
    const size_t line = std::min(received.find('\n'), received.size() - 1) + 1;
    const size_t room = limit - std::min(limit, text_.size());
    const std::string_view bytes = received.substr(0, std::min(line, room));
    if (const int32_t result = Append(bytes, limit); result != 0) return result;
    received.remove_prefix(bytes.size());
    complete_ = text().ends_with("\n\n") || text().ends_with("\n\r\n");
    if (!complete_ && text_.size() >= limit) {
      return limit < kStep ? kBadResponse : kResponseHeaderTooLong;
    }
  }
  return 0;
}

int32_t ResponseBlock::AcceptHttp09(std::string_view start) {
  constexpr std::string_view kHttp = "HTTP/";
  if (start == kHttp.substr(0, start.size())) return 0;
  constexpr std::string_view kHeader = "HTTP/0.9 200 OK\r\n\r\n";
  if (const int32_t result = Append(kHeader, kStep); result != 0) return result;
  complete_ = true;
  return 0;
}

void ResponseBlock::Clear() {
  text_.clear();
  complete_ = false;
}

int32_t ResponseBlock::Append(std::string_view bytes, size_t size_limit) try {
  const size_t steps = (text_.size() + bytes.size() + kStep - 1) / kStep;
  text_.reserve(std::min(steps * kStep, size_limit));
  text_.insert(text_.end(), bytes.begin(), bytes.end());
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

}  // namespace http
