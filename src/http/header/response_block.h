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

  // Takes the header's bytes off the front of `received`. When the header is complete, what is left
  // there belongs to the body. If the header is still incomplete after `size_limit` bytes, this
  // gives kResponseHeaderTooLong, or kBadResponse with a limit below 1500. A negative limit is
  // none.
  int32_t Take(std::string_view& received, int32_t size_limit);

  // Recognises an HTTP/0.9 response, which has only a body. Called before Take, if the caller
  // accepts such responses. `start` is the first five bytes of the response, or all if it has
  // fewer. If they don't begin a header, the block becomes complete, with the header "HTTP/0.9 200
  // OK".
  int32_t AcceptHttp09(std::string_view start);

  bool complete() const { return complete_; }

  // The header as it came, without a NUL. Valid until the next call that changes the block.
  std::string_view text() const { return {text_.data(), text_.size()}; }

  // Makes the block ready for another header. Its memory stays.
  void Clear();

 private:
  int32_t Append(std::string_view bytes, size_t size_limit);

  std::pmr::vector<char> text_;
  bool complete_ = false;
};

}  // namespace http
