// Reads a chunked body:
//
//   SIZE [" " anything] CR LF   data   CR LF      for each chunk; SIZE is hexadecimal
//   "0" CR LF   any lines   CR LF                 at the end
//
// Before the space or the CR stand at most 10 characters, of which those after the digits are
// ignored. A chunk has less than 2 GiB, and the lines between two have at most 64 KiB.
// Results: http/http_error.h.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "http/header/chunk_lines.h"
#include "http/transport/transport.h"

namespace http {

// One for each body. It takes nothing from the transport beyond the body's end.
class ChunkDecoder {
 public:
  // Returns how many bytes it has written: it stops when `room` is full, the body has ended or the
  // transport would block or fails. It goes on at the same byte after kWouldBlock. That and every
  // failure is only returned by a call that has written nothing, and a failure stays.
  //
  // kBadResponse for a damaged body, and when the peer closes before the end. kNotConnected after
  // the end.
  int32_t Read(Transport& transport, std::span<char> room);

  // The same, but it stops as soon as it has written anything.
  int32_t ReadSome(Transport& transport, std::span<char> room);

  // A chunk has been announced and not all of it has been read.
  bool in_chunk() const { return state_ == State::kData; }
  // The last chunk and the lines after it have been read.
  bool ended() const { return state_ == State::kEnded; }

 private:
  enum class State { kSize, kExtension, kLineFeed, kData, kDataEnd, kTrailer, kEnded };

  int32_t ReadAtLeast(size_t least, Transport& transport, std::span<char> room);
  int32_t ReadData(Transport& transport, std::span<char> room);
  int32_t ReadLines(Transport& transport);
  bool TakeLine(std::string_view& received);
  bool TakeSizeCharacter(char c);
  bool BeginChunk();

  State state_ = State::kSize;
  char size_text_[10] = {};
  size_t size_length_ = 0;
  uint32_t left_ = 0;  // of the chunk's data
  LineSkipper line_;
  size_t line_bytes_ = 0;  // since the last data
  int32_t failure_ = 0;
};

}  // namespace http
