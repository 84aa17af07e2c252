// Reads a chunked body:
//
//   SIZE [" " anything] CR LF   data   CR LF      for each chunk; SIZE is hexadecimal
//   "0" CR LF   any lines   CR LF                 at the end
//
// SIZE has at most 10 characters. A "0x" before the number is ignored, and so is anything after it.
// A chunk has less than 2 GiB, and the lines between the data of two chunks have at most 64 KiB.
// Results are in http/http_error.h.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "http/header/chunk_lines.h"
#include "http/transport/transport.h"

namespace http {

// Reads one body, and takes nothing from the transport beyond its end.
class ChunkDecoder {
 public:
  // Writes the next bytes of the body to `room`, and returns their number. It stops when `room` is
  // full, when the body ends, or when the transport would block or fails. kWouldBlock or the
  // failure is returned only if no byte was written; otherwise the next call returns it.
  //
  // After kWouldBlock the next call continues at the same byte. Any other failure is returned by
  // all later calls too: kBadResponse if the body is damaged or the peer closes before its end, or
  // what the transport has returned. Once the body has ended, a call returns kNotConnected.
  int32_t Read(Transport& transport, std::span<char> room);

  // Does what Read does, but returns as soon as it has written anything.
  int32_t ReadSome(Transport& transport, std::span<char> room);

  // Returns whether the decoder is inside a chunk: its size is known, and not all of its data has
  // been read.
  bool in_chunk() const { return state_ == State::kData; }

  // Returns whether the last chunk and the lines after it have been read.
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
  uint32_t left_ = 0;  // how many bytes of the chunk's data are still to come
  LineSkipper line_;
  size_t line_bytes_ = 0;  // how many bytes of lines have come since the last data
  int32_t failure_ = 0;
};

}  // namespace http
