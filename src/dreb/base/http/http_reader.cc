#include "dreb/base/http/http_reader.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <string_view>
#include <utility>

#include "base/number.h"
#include "base/text.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/http/net_check.h"
#include "http/http_error.h"
#include "net/libnet/net_error.h"
#include "platform/random.h"

namespace oru {
namespace {

constexpr int32_t kClosed = http::kBadId;
constexpr int32_t kNetworkWaitS = 60;
constexpr int64_t kSkipBlockSize = 32768;
constexpr int64_t kTransferBlock = 0x10000;  // a transfer keeps only whole blocks
constexpr int32_t kRangeNotSatisfiable = 416;
constexpr int32_t kTooManyRequests = 429;
constexpr int32_t kFirstServerError = 500;
constexpr int kMostStrangeAnswers = 20;
// A download makes three attempts, so it survives an outage of a minute. A longer wait would only
// keep an executor from the tasks whose servers work.
constexpr std::chrono::seconds kPatience(30);
constexpr int kLeastRetries = 1;  // even after a slow failure, because the next server may work
constexpr std::chrono::milliseconds kFirstPause{100};
constexpr std::chrono::milliseconds kLongestPause{3200};
constexpr std::pair<const char*, const char*> kHeaders[] = {
    {"Pragma", "no-cache"}, {"Cache-Control", "no-cache"}, {"Accept", "*/*"}};

}  // namespace

OruHttpReader::OruHttpReader(const OruCancel* cancel)
    : OruAbstractReader(cancel), failure_(kClosed) {}

OruHttpReader::OruHttpReader(const OruHttpClient& client, const OruCancel* cancel)
    : OruAbstractReader(cancel), transaction_(client), failure_(kClosed) {}

int32_t OruHttpReader::open(const char* url, int64_t offset) {
  OruSourceIdentity any;
  return open(url, offset, any);
}

int32_t OruHttpReader::open(const char* url, int64_t offset, OruSourceIdentity& identity) {
  close();
  if (url != nullptr) url_ = url;
  source_ = identity;
  const int32_t result = reopen(offset);
  if (result == 0) identity = source_;
  return result;
}

int32_t OruHttpReader::openPatiently(const char* url, int64_t offset, OruSourceIdentity& identity) {
  const platform::Deadline end = platform::After(kPatience);
  auto pause = kFirstPause;
  int32_t result = open(url, offset, identity);
  for (int retries = 0; mayPass(result); ++retries) {
    if (retries >= kLeastRetries && platform::Now() >= end) break;
    if (AwaitCancel(cancel_, platform::After(platform::Spread(pause)))) break;
    pause = std::min(2 * pause, kLongestPause);
    result = open(url, offset, identity);
  }
  return result < 0 && IsCanceled(cancel_) ? kCanceled : result;
}

// Returns whether the reason why the last `open` has failed may be gone in a moment.
bool OruHttpReader::mayPass(int32_t error) const {
  int32_t status = 0;
  if (transaction_.getStatusCode(status) >= 0) {
    return status == kTooManyRequests || status >= kFirstServerError;
  }
  return error != kBadArgument && error != kNoNetwork;
}

int32_t OruHttpReader::close() {
  fail(kClosed);
  url_.clear();
  return transaction_.destroy();
}

int32_t OruHttpReader::reopen(int64_t offset) {
  int32_t result = ask(offset);
  while (result == kSourceChanged && ++strange_answers_ < kMostStrangeAnswers) result = ask(offset);
  if (result == 0) strange_answers_ = 0;
  return result;
}

int32_t OruHttpReader::ask(int64_t offset) {
  fail(kClosed);
  transaction_.destroy();
  offset = std::max<int64_t>(offset, 0);
  int32_t result = request(offset);
  if (result >= 0) result = checkUserCancelled();
  if (result >= 0) result = accept(offset);
  if (result < 0) return blameServer(result);
  transaction_.preferServer();
  return 0;
}

int32_t OruHttpReader::request(int64_t offset) {
  if (!OruHttpUrl::IsWeb(url_)) return kBadArgument;
  int32_t result = util::OruNetCheck::waitIpObtained(cancel_, kNetworkWaitS);
  if (result >= 0) result = transaction_.create(url_.c_str(), "GET", cancel_);
  for (const auto& [name, value] : kHeaders) {
    if (result >= 0) result = transaction_.setRequestHeader(name, value);
  }
  if (result >= 0 && offset > 0) {
    char range[32];
    snprintf(range, sizeof range, "bytes=%" PRId64 "-", offset);
    // The request has no "If-Range": a mirror that has another tag for the same version would
    // answer that with the whole source.
    result = transaction_.setRequestHeader("Range", range);
  }
  return result < 0 ? result : transaction_.sendRequest(nullptr, 0);
}

// Checks the response, and skips the bytes before `offset`.
int32_t OruHttpReader::accept(int64_t offset) {
  Answer answer;
  if (const int32_t error = readAnswer(answer); error < 0) return error;
  if (answer.start > offset || (answer.end >= 0 && answer.end < offset)) return kBadHttpStatus;
  if (const int32_t error = source_.Recognize(answer.source); error < 0) return error;
  if (const int32_t error = skip(offset - answer.start); error < 0) return error;
  position_ = opened_at_ = offset;
  end_ = answer.end;
  return 0;
}

int32_t OruHttpReader::readAnswer(Answer& answer) const {
  int32_t status;
  uint64_t size = UINT64_MAX;
  int32_t result = transaction_.getStatusCode(status);
  if (result >= 0) result = transaction_.getContentLength(size);
  if (result < 0) return result;
  const int64_t length = size <= INT64_MAX ? static_cast<int64_t>(size) : -1;
  answer.source.validator = findValidator();
  if (status == 206) {
    if (const int32_t error = readRange(answer); error < 0) return error;
    return length < 0 || length == answer.end - answer.start ? 0 : kBadHttpStatus;
  }
  if (status != 200 || (length < 0 && source_.length >= 0)) return kBadHttpStatus;
  answer.end = answer.source.length = length;
  return 0;
}

// Reads the field "Content-Range: bytes 1000-4999/5000". If the source's length is unknown, the
// field ends with "/*".
int32_t OruHttpReader::readRange(Answer& answer) const {
  orustring field;
  if (transaction_.getResponseHeader("Content-Range", field) != 0) return kBadHttpStatus;
  std::string_view rest = field;
  rest.remove_prefix(std::min(rest.find_first_of("0123456789*"), rest.size()));
  const auto first = base::ParseNumber<int64_t>(base::TakeUntil(&rest, '-'));
  const auto last = base::ParseNumber<int64_t>(base::TakeUntil(&rest, '/'));
  if (!first || !last || *last < *first || *last == INT64_MAX) return kBadHttpStatus;
  answer.start = *first;
  answer.end = *last + 1;
  answer.source.length = base::ParseNumber<int64_t>(rest).value_or(-1);
  return answer.source.length < 0 || answer.source.length >= answer.end ? 0 : kBadHttpStatus;
}

// Returns the response's validator for this version of the source (OruSourceIdentity::validator).
orustring OruHttpReader::findValidator() const {
  const auto find = [this](const char* name) {
    orustring value;
    transaction_.getResponseHeader(name, value);
    // A value that is folded over several lines is ignored, because a task stores each validator in
    // one line.
    return std::ranges::any_of(value, [](uint8_t c) { return c < ' '; }) ? orustring() : value;
  };
  orustring tag = find("ETag");
  if (!tag.starts_with('"') || !tag.ends_with('"')) tag.clear();  // it may be weak: W/"a"
  return tag + find("Last-Modified");
}

int32_t OruHttpReader::skip(int64_t count) {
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

int32_t OruHttpReader::fail(int32_t error) {
  position_ = -1;
  return failure_ = error;
}

// Called after kSourceChanged too. If each of the host's servers has its own tag and date for the
// same version, the next requests thereby find the right one again. They would find it only by
// chance if it were avoided like the others, so a server isn't avoided if its connection has broken
// after at least one block. A server that has fallen silent is avoided in any case, because each
// wait for it takes half a minute.
int32_t OruHttpReader::blameServer(int32_t error) {
  const bool silent = error == http::kTimedOut || error == net::kTimedOut;
  const bool useful = !silent && position_ - opened_at_ >= kTransferBlock;
  if (!IsCanceled(cancel_)) transaction_.rateServer(useful);
  return fail(error);
}

int32_t OruHttpReader::seek(int64_t offset, int32_t whence, int64_t* position) {
  const int32_t result = whence == SEEK_SET ? reopen(offset) : kNotSupported;
  if (result == 0 && position != nullptr) *position = position_;
  return result;
}

int32_t OruHttpReader::read(void* buffer, uint64_t size, uint64_t* count) {
  if (position_ < 0) return failure_;
  uint64_t done = 0;
  while (done < size && !isEof()) {
    const uint64_t most = end_ >= 0 ? end_ - position_ : INT64_MAX - position_;
    const uint64_t wanted = std::min(size - done, most);
    uint32_t received = 0;
    int32_t result = 0;
    if (wanted > 0) {
      result = transaction_.receiveResponse(static_cast<char*>(buffer) + done, wanted, &received);
    }
    position_ += received;
    done += received;
    if (received > 0) continue;
    if (result < 0) return blameServer(result);
    if (end_ < 0) break;  // such a response ends with the source
    if (const int32_t error = askForTheRest(); error < 0) return error;
  }
  if (count != nullptr) *count = done;
  return 0;
}

// Makes a new request from the point where the response has ended, which is before the end of the
// source.
int32_t OruHttpReader::askForTheRest() {
  // If a response has no bytes at all, the next one wouldn't have any either, and this would never
  // end.
  if (position_ == opened_at_) return blameServer(kBadHttpStatus);
  const int64_t position = position_;
  const int32_t result = reopen(position);
  int32_t status = 0;
  if (result < 0 && source_.length < 0 && transaction_.getStatusCode(status) >= 0 &&
      status == kRangeNotSatisfiable) {
    source_.length = position_ = position;  // this was the end of the source
    transaction_.preferServer();            // `reopen` has blamed it
    return 0;
  }
  return result;
}

int32_t OruHttpReader::readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) {
  if (offset < 0) return kBadArgument;
  const int32_t result = offset == position_ ? 0 : reopen(offset);
  return result < 0 ? result : read(buffer, size, count);
}

int32_t OruHttpReader::getLength(uint64_t& length) const {
  if (source_.length < 0) return kLengthUnknown;
  length = source_.length;
  return 0;
}

}  // namespace oru
