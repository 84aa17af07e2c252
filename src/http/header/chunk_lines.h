// The lines around the chunks of a chunked body.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace http {

// The line before a chunk of `size` bytes that is sent.
std::string _kroHttpBuildChunkHeader(uint32_t size);

// Skips one received line, in as many pieces as it arrives. The line ends with the first line feed
// after a carriage return, so neither character alone ends it.
class LineSkipper {
 public:
  // Takes the bytes of the line off the front of `received`. True when the line has ended.
  bool Skip(std::string_view& received);

  // Of the line with its end, as far as it was skipped.
  uint64_t length() const { return length_; }

 private:
  uint64_t length_ = 0;
  bool return_seen_ = false;
};

}  // namespace http
