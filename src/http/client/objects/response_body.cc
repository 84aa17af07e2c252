#include "http/client/objects/response_body.h"

#include <algorithm>

#include "http/http_error.h"

namespace http {
namespace {

constexpr int32_t kNoContent = 204;
constexpr int32_t kNotModified = 304;

}  // namespace

ResponseBody::ResponseBody(const ResponseFields& fields, KroHttpMethods method,
                           std::pmr::memory_resource* memory, size_t input_size)
    : left_(fields.content_length) {
  // These have none, whatever their header says of the body that they stand for.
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
  const int32_t result =
      gzip_->Read(room, [&](std::span<char> input) { return ReadOnce(transport, input); });
  if (gzip_->ended() && !ends_with_connection()) {
    // The last chunk may still be on its way. If that is not all, the connection isn't freed.
    char rest[128];
    readBlock(transport, rest);
  }
  return result;
}

int32_t ResponseBody::Skip(Transport& transport) {
  char dropped[1024];
  while (!wire_ended_) {
    if (const int32_t result = ReadOnce(transport, dropped); result < 0) return result;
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

// `room` is not empty. 0 only at the end.
int32_t ResponseBody::ReadOnce(Transport& transport, std::span<char> room) {
  if (wire_ended_) return 0;
  if (chunks_) {
    const int32_t size = chunks_->Read(transport, room);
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
