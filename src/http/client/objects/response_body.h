// The body of one response: where it ends on the wire, and what it says.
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

// It ends after its length, with its last chunk, or else with the connection. Results: those of the
// transport, and kBadResponse for a body that is damaged or cut short.
class ResponseBody {
 public:
  // `method` is the one that the response answers. `memory` and `input_size` are for a GzipDecoder.
  ResponseBody(const ResponseFields& fields, KroHttpMethods method,
               std::pmr::memory_resource* memory, size_t input_size);

  // Fills `room` with decoded bytes, unless the body ends or the transport would block or fails
  // first. kWouldBlock and every failure is only returned by a call that has written nothing.
  // `room` is less than 2 GiB.
  int32_t Read(Transport& transport, std::span<char> room);
  // Drops all that is left on the wire; 0 when that is done, kBadResponse if it is too much.
  int32_t Skip(Transport& transport);

  // Read has given all.
  bool ended() const { return gzip_ ? gzip_->ended() : wire_ended_; }
  // What has stopped Read for good, also if that call had bytes to return instead; else 0.
  int32_t failure() const { return gzip_ ? gzip_->failure() : wire_failure_; }
  bool ends_with_connection() const { return !left_ && !chunks_; }
  // What comes next on the connection is another response.
  bool frees_connection() const { return wire_ended_ && !ends_with_connection(); }
  // The next Read may have a result without the transport.
  bool HasBufferedBytes() const { return gzip_ && gzip_->HasBufferedBytes(); }

 private:
  int32_t readBlock(Transport& transport, std::span<char> room);
  int32_t ReadOnce(Transport& transport, std::span<char> room);
  int32_t ReadAfterMember(Transport& transport, std::span<char> room);

  std::optional<uint64_t> left_;  // of a body with a length
  std::optional<ChunkDecoder> chunks_;
  std::optional<GzipDecoder> gzip_;
  size_t skipped_ = 0;
  bool wire_ended_ = false;
  int32_t wire_failure_ = 0;
};

}  // namespace http
