#include "http/client/objects/response_body.h"

#include <algorithm>

#include "http/http_error.h"
#include "platform/net/wait_limit.h"

namespace http {
namespace {

constexpr int32_t kNoContent = 204;
constexpr int32_t kNotModified = 304;

constexpr uint32_t kPatienceAfterMember = 500'000;  // microseconds
constexpr size_t kMostSkipped = 256 << 10;

}  // namespace

ResponseBody::ResponseBody(const ResponseFields& fields, KroHttpMethods method,
                           std::pmr::memory_resource* memory, size_t input_size)
    : left_(fields.content_length) {
  // Such a response has no body, whatever length its header announces.
  if (method == KRO_HTTP_METHOD_HEAD || fields.status == kNoContent ||
      fields.status == kNotModified) {
    left_ = 0;
  }
  wire_ended_ = left_ == 0u;
  if (wire_ended_) return;
  if (fields.chunked) chunks_.emplace();
  if (fields.gzip) gzip_.emplace(memory, input_size);
}

int32_t ResponseBody::Read(Transport& transport, std::span<char> room) {
  if (!gzip_) return readBlock(transport, room);
  return gzip_->Read(room, [&](std::span<char> input) {
    // The received bytes may decode to nothing. If the server never pauses, only this check ends
    // the call: the thread's limit doesn't end calls that needn't wait.
    if (platform::WaitLimit::HasPassed()) return kTimedOut;
    const bool announced = left_ || (chunks_ && chunks_->in_chunk());
    return gzip_->between_members() && !announced ? ReadAfterMember(transport, input)
                                                  : ReadOnce(transport, input);
  });
}

// Receives what follows a complete gzip member. Usually that is the end of the body, but some
// servers neither send it nor anything else. This function therefore waits for only half a second,
// and then treats the silence as the end. The connection is closed later.
int32_t ResponseBody::ReadAfterMember(Transport& transport, std::span<char> room) {
  const TransportOptions usual = transport.options();
  TransportOptions impatient = usual;
  impatient.receive_timeout = kPatienceAfterMember;
  transport.Configure(impatient);
  const int32_t size = ReadOnce(transport, room);
  transport.Configure(usual);
  const bool no_more = size == kTimedOut || size == kBadResponse;
  return no_more && !(chunks_ && chunks_->in_chunk()) ? 0 : size;
}

int32_t ResponseBody::Skip(Transport& transport) {
  char dropped[1024];
  while (!wire_ended_) {
    const int32_t size = ReadOnce(transport, dropped);
    if (size < 0) return size;
    if ((skipped_ += size) > kMostSkipped) return kBadResponse;
  }
  return 0;
}

int32_t ResponseBody::readBlock(Transport& transport, std::span<char> room) {
  int32_t written = 0;
  while (!room.empty() && !wire_ended_) {
    const int32_t size = ReadOnce(transport, room);
    if (size < 0 && size != kWouldBlock) wire_failure_ = size;
    if (size < 0) return written > 0 ? written : size;
    written += size;
    room = room.subspan(size);
  }
  return written;
}

// Receives the next bytes of the body, as they come from the server. Returns 0 only at its end.
// `room` must not be empty.
int32_t ResponseBody::ReadOnce(Transport& transport, std::span<char> room) {
  if (wire_ended_) return 0;
  if (chunks_) {
    const int32_t size = chunks_->ReadSome(transport, room);
    wire_ended_ = chunks_->ended();
    return size;
  }
  if (!left_) {
    const int32_t size = transport.Receive(room);
    wire_ended_ = size == 0;
    return size;
  }
  const int32_t size = transport.Receive(room.first(std::min<uint64_t>(room.size(), *left_)));
  if (size <= 0) return size == 0 ? kBadResponse : size;
  *left_ -= size;
  wire_ended_ = left_ == 0u;
  return size;
}

}  // namespace http
