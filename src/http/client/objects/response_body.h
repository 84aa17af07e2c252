// The body of one response: finds its end among the bytes that the server sends, and decodes it.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>

#include "http/header/response_fields.h"
#include "http/transport/chunk_decoder.h"
#include "http/transport/gzip_decoder.h"
#include "http/transport/transport.h"

namespace http {

// A body ends after the length that the header has announced, with its last chunk, or, if the
// header announces neither, when the server closes the connection. Failures are those of the
// transport, and kBadResponse for a body that is damaged or cut short.
class ResponseBody {
 public:
  // `method` is that of the request: the response to a HEAD request has no body. `memory` and
  // `input_size` are for the GzipDecoder, if the body needs one.
  ResponseBody(const ResponseFields& fields, KroHttpMethods method,
               std::pmr::memory_resource* memory, size_t input_size);

  // Writes decoded bytes to `room`, which must be smaller than 2 GiB, and returns their number. It
  // stops when `room` is full, when the body ends, or when the transport would block or fails.
  // kWouldBlock or the failure is returned only if no byte was written; otherwise the next call
  // returns it.
  int32_t Read(Transport& transport, std::span<char> room);

  // Receives the rest of the body and drops it, so that the connection can serve another request.
  // Returns 0 when that is done, and kBadResponse if more than 256 KB come.
  int32_t Skip(Transport& transport);

  // Returns whether Read has returned the whole body.
  bool ended() const { return gzip_ ? gzip_->ended() : wire_ended_; }

  // Returns the failure that has ended the body, or 0. It is known as soon as it has happened, even
  // if Read has returned bytes instead.
  int32_t failure() const { return gzip_ ? gzip_->failure() : wire_failure_; }

  // Returns whether the body ends only when the server closes the connection.
  bool ends_with_connection() const { return !left_ && !chunks_; }

  // Returns whether the connection is ready for the next request.
  bool frees_connection() const { return wire_ended_ && !ends_with_connection(); }

  // Returns whether the next Read may return something without receiving anything.
  bool HasBufferedBytes() const { return gzip_ && gzip_->HasBufferedBytes(); }

 private:
  int32_t readBlock(Transport& transport, std::span<char> room);
  int32_t ReadOnce(Transport& transport, std::span<char> room);
  int32_t ReadAfterMember(Transport& transport, std::span<char> room);

  std::optional<uint64_t> left_;  // how many bytes are still to come, if the length is known
  std::optional<ChunkDecoder> chunks_;
  std::optional<GzipDecoder> gzip_;
  size_t skipped_ = 0;
  bool wire_ended_ = false;
  int32_t wire_failure_ = 0;
};

}  // namespace http
