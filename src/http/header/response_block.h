// Gathers the header of a response from the bytes that a connection delivers.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string_view>
#include <vector>

namespace http {

// The header ends with its first empty line. A line ends with CR LF or with a line feed alone. The
// memory grows with the header, 1500 bytes at a time, up to the caller's limit. Results are in
// http/http_error.h.
class ResponseBlock {
 public:
  explicit ResponseBlock(std::pmr::memory_resource* memory) : text_(memory) {}
  ResponseBlock(ResponseBlock&&) = default;

  // Takes the header's bytes off the front of `received`. When the header is complete, the bytes
  // that are left in `received` belong to the body. If the header is still incomplete after
  // `size_limit` bytes, the function returns kResponseHeaderTooLong, or kBadResponse if the limit
  // is below 1500. A negative limit means that there is none.
  int32_t Take(std::string_view& received, int32_t size_limit);

  // Recognises an HTTP/0.9 response, which has only a body. Called before Take, if the caller
  // accepts such responses. `start` is the first five bytes of the response, or the whole response
  // if it is shorter. If that isn't the beginning of a header, the block becomes complete, with the
  // header "HTTP/0.9 200 OK".
  int32_t AcceptHttp09(std::string_view start);

  bool complete() const { return complete_; }

  // Returns the header as it was received, without a NUL. The text is valid until the next call
  // that changes the block.
  std::string_view text() const { return {text_.data(), text_.size()}; }

  // Makes the block ready for another header. It keeps its memory.
  void Clear();

 private:
  int32_t Append(std::string_view bytes, size_t size_limit);

  std::pmr::vector<char> text_;
  bool complete_ = false;
};

}  // namespace http
