// The lines before and after the chunks of a chunked body (transport/chunk_decoder.h).
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace http {

// Returns the line that is sent before a chunk of `size` bytes.
std::string _kroHttpBuildChunkHeader(uint32_t size);

// Skips one received line, which may arrive in pieces. The line ends with the first line feed after
// a carriage return, even if there are other characters between the two.
class LineSkipper {
 public:
  // Takes the bytes of the line off the front of `received`. Returns whether the line has ended.
  bool Skip(std::string_view& received);

  // Returns how many bytes of the line have been skipped, including its end.
  uint64_t length() const { return length_; }

 private:
  uint64_t length_ = 0;
  bool return_seen_ = false;
};

}  // namespace http
