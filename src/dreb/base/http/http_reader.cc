#include "dreb/base/http/http_reader.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <string_view>
#include <utility>

#include "base/number.h"
#include "base/text.h"
#include "dreb/base/http/net_check.h"
#include "http/http_error.h"

namespace oru {
namespace {

constexpr int32_t kClosed = http::kBadId;
constexpr int32_t kNetworkWaitS = 60;
constexpr int64_t kSkipBlockSize = 32768;
constexpr std::pair<const char*, const char*> kHeaders[] = {
    {"Pragma", "no-cache"}, {"Cache-Control", "no-cache"}, {"Accept", "*/*"}};

}  // namespace

OruHttpReader::OruHttpReader(const OruCancel* cancel)
    : OruAbstractReader(cancel), failure_(kClosed) {}

OruHttpReader::OruHttpReader(const OruHttpClient& client, const OruCancel* cancel)
    : OruAbstractReader(cancel), transaction_(client), failure_(kClosed) {}

int32_t OruHttpReader::open(const char* url, int64_t offset) {
  close();
  if (url != nullptr) url_ = url;
  return reopen(offset);
}

int32_t OruHttpReader::close() {
  Fail(kClosed);
  url_.clear();
  return transaction_.destroy();
}

int32_t OruHttpReader::reopen(int64_t offset) {
  Fail(kClosed);
  transaction_.destroy();
  offset = std::max<int64_t>(offset, 0);
  int32_t result = Request(offset);
  if (result >= 0) result = checkUserCancelled();
  if (result >= 0) result = Accept(offset);
  return result < 0 ? Fail(result) : 0;
}

int32_t OruHttpReader::Request(int64_t offset) {
  if (!url_.starts_with("http://") && !url_.starts_with("https://")) return kBadArgument;
  int32_t result = util::OruNetCheck::waitIpObtained(cancel_, kNetworkWaitS);
  if (result >= 0) result = transaction_.create(url_.c_str(), "GET", cancel_);
  for (const auto& [name, value] : kHeaders) {
    if (result >= 0) result = transaction_.setRequestHeader(name, value);
  }
  if (result >= 0 && offset > 0) {
    char range[32];
    snprintf(range, sizeof range, "bytes=%" PRId64 "-", offset);
    result = transaction_.setRequestHeader("Range", range);
  }
  return result < 0 ? result : transaction_.sendRequest(nullptr, 0);
}

// Reads the response up to `offset`.
int32_t OruHttpReader::Accept(int64_t offset) {
  Range range = {.first = offset};
  uint64_t size = UINT64_MAX;
  int32_t result = FindRange(&range);
  if (result >= 0) result = transaction_.getContentLength(size);
  if (result < 0) return result;
  const int64_t start = range.first;
  const int64_t end = size <= static_cast<uint64_t>(INT64_MAX - start) ? start + size : -1;
  if (start > offset || (end >= 0 && end < offset)) return kBadHttpStatus;
  if (const int32_t error = Skip(offset - start); error < 0) return error;
  position_ = opened_at_ = offset;
  more_to_ask_ = range.total > end;
  length_ = std::max(range.total, end);
  return 0;
}

// What a partial response doesn't say stays as it is.
int32_t OruHttpReader::FindRange(Range* range) const {
  int32_t status;
  if (const int32_t error = transaction_.getStatusCode(status); error < 0) return error;
  if (status != 200 && status != 206) return kBadHttpStatus;
  if (orustring field; status == 200) {
    range->first = 0;
  } else if (transaction_.getResponseHeader("Content-Range", field) == 0) {
    std::string_view rest = field;  // "bytes 1000-4999/5000"
    rest.remove_prefix(std::min(rest.find_first_of("0123456789*"), rest.size()));
    const auto first = base::TakeNumber<int64_t>(&rest);
    if (!first) return kBadHttpStatus;
    range->first = *first;
    base::TakeUntil(&rest, '/');
    range->total = base::ParseNumber<int64_t>(rest).value_or(-1);
  }
  return 0;
}

int32_t OruHttpReader::Skip(int64_t count) {
  OruBuffer block;
  if (const int32_t error = block.resize(std::min(count, kSkipBlockSize)); error < 0) return error;
  for (uint32_t received = 0; count > 0; count -= received) {
    if (IsCanceled(cancel_)) return kCanceled;
    const int32_t result =
        transaction_.receiveResponse(block.data(), std::min(count, kSkipBlockSize), &received);
    if (result < 0) return result;
    if (received == 0) return kBadHttpStatus;
  }
  return 0;
}

int32_t OruHttpReader::Fail(int32_t error) {
  position_ = -1;
  return failure_ = error;
}

int32_t OruHttpReader::seek(int64_t offset, int32_t whence, int64_t* position) {
  const int32_t result = whence == SEEK_SET ? reopen(offset) : kNotSupported;
  if (result == 0 && position != nullptr) *position = position_;
  return result;
}

int32_t OruHttpReader::read(void* buffer, uint64_t size, uint64_t* count) {
  if (position_ < 0) return failure_;
  size = std::min<uint64_t>(size, INT64_MAX - position_);
  uint64_t done = 0;
  for (;;) {
    uint32_t received = 0;
    const int32_t result =
        transaction_.receiveResponse(static_cast<char*>(buffer) + done, size - done, &received);
    if (result < 0) return Fail(result);
    position_ += received;
    done += received;
    if (done == size || !more_to_ask_ || position_ >= length_) break;
    if (received > 0) continue;
    if (position_ == opened_at_) return Fail(kBadHttpStatus);  // to ask again would never end
    if (const int32_t error = reopen(position_); error < 0) return error;
  }
  if (count != nullptr) *count = done;
  return 0;
}

int32_t OruHttpReader::readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) {
  if (offset < 0) return kBadArgument;
  const int32_t result = offset == position_ ? 0 : reopen(offset);
  return result < 0 ? result : read(buffer, size, count);
}

int32_t OruHttpReader::getLength(uint64_t& length) const {
  if (length_ < 0) return kLengthUnknown;
  length = length_;
  return 0;
}

}  // namespace oru
