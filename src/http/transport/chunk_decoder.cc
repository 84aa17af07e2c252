/*
 * Decodes a chunked body with a state machine that can pause after any byte. ReadAtLeast loops
 * until it has enough, and calls ReadData inside a chunk and ReadLines elsewhere. ReadLines only
 * peeks at the transport, and consumes what TakeLine has used, so that chunk data and bytes after
 * the body stay there.
 */
#include "http/transport/chunk_decoder.h"

#include <algorithm>
#include <charconv>

#include "http/http_error.h"

namespace http {

constexpr size_t kMostLineBytes = 64 << 10;

int32_t ChunkDecoder::Read(Transport& transport, std::span<char> room) {
  return ReadAtLeast(room.size(), transport, room);
}

int32_t ChunkDecoder::ReadSome(Transport& transport, std::span<char> room) {
  return ReadAtLeast(1, transport, room);
}

int32_t ChunkDecoder::ReadAtLeast(size_t least, Transport& transport, std::span<char> room) {
  if (ended()) return kNotConnected;
  room = room.first(std::min<size_t>(room.size(), INT32_MAX));
  size_t written = 0;
  // An earlier failure keeps the loop from running, and is returned again.
  int32_t result = failure_;
  while (result >= 0 && written < std::min(least, room.size()) && !ended()) {
    result =
        state_ == State::kData ? ReadData(transport, room.subspan(written)) : ReadLines(transport);
    // ReadLines returns 0 on success, so only data is counted.
    if (result > 0) written += result;
  }
  // Saved even if this call returns a byte count, so that the next call can report it.
  if (result < 0 && result != kWouldBlock) failure_ = result;
  return written > 0 ? static_cast<int32_t>(written) : result;
}

int32_t ChunkDecoder::ReadData(Transport& transport, std::span<char> room) {
  const int32_t size = transport.Receive(room.first(std::min<size_t>(room.size(), left_)));
  if (size <= 0) return size == 0 ? kBadResponse : size;
  left_ -= size;
  // The limit applies to the lines between two pieces of data, not to the whole body.
  line_bytes_ = 0;
  if (left_ == 0) state_ = State::kDataEnd;
  return size;
}

int32_t ChunkDecoder::ReadLines(Transport& transport) {
  std::string_view received;
  const int32_t size = transport.Peek(received);
  if (size <= 0) return size == 0 ? kBadResponse : size;
  while (!received.empty() && state_ != State::kData && !ended()) {
    if (!TakeLine(received)) return kBadResponse;
  }
  transport.Consume(size - received.size());
  line_bytes_ += size - received.size();
  return line_bytes_ > kMostLineBytes ? kBadResponse : 0;
}

// Takes bytes of one line off the front of `received`, at least one. Returns false if the line is
// damaged.
bool ChunkDecoder::TakeLine(std::string_view& received) {
  if (state_ == State::kSize || state_ == State::kLineFeed) {
    const char c = received.front();
    received.remove_prefix(1);
    return state_ == State::kSize ? TakeSizeCharacter(c) : c == '\n' && BeginChunk();
  }

  if (!line_.Skip(received)) return true;
  // A length of 2 is a bare CR LF: required after data, and the end of the body in the trailer.
  const bool empty = line_.length() == 2;
  line_ = {};
  if (state_ == State::kExtension) return BeginChunk();
  if (state_ == State::kDataEnd) {
    state_ = State::kSize;
    return empty;
  }
  if (empty) state_ = State::kEnded;
  return true;
}

bool ChunkDecoder::TakeSizeCharacter(char c) {
  if (c == '\r') {
    state_ = State::kLineFeed;
  } else if (c == ' ') {
    state_ = State::kExtension;
  } else {
    if (size_length_ == std::size(size_text_)) return false;
    size_text_[size_length_++] = c;
  }
  return true;
}

bool ChunkDecoder::BeginChunk() {
  std::string_view text(size_text_, size_length_);
  size_length_ = 0;
  // Without this "0x10" would be read as 0, which is the last chunk.
  if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
  // Parsing stops at the first character that isn't a hexadecimal digit, so "1a;x" gives 26. An
  // empty size is an error, and "80000000" is one more than the limit allows.
  const auto parsed = std::from_chars(text.data(), text.data() + text.size(), left_, 16);
  if (parsed.ec != std::errc() || left_ > INT32_MAX) return false;
  state_ = left_ == 0 ? State::kTrailer : State::kData;
  return true;
}

}  // namespace http
