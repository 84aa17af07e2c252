// Gathers the header of a response out of the bytes that a connection delivers.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string_view>
#include <vector>

namespace http {

// The header ends with its first empty line; lines end in CR LF or in a line feed alone. Memory
// grows with the header, in steps, up to the caller's limit. Results: http/http_error.h.
class ResponseBlock {
 public:
  explicit ResponseBlock(std::pmr::memory_resource* memory) : text_(memory) {}
  ResponseBlock(ResponseBlock&&) = default;

  // Takes bytes of the header off the front of `received`: all of them, until it is complete. What
  // is left then belongs to the body. A header that reaches `size_limit` without an end gives
  // kResponseHeaderTooLong, or kBadResponse when the limit is under 1500. A negative limit is none.
  int32_t Take(std::string_view& received, int32_t size_limit);

  // For callers that accept HTTP/0.9, before the first bytes are taken. `start` is the first five
  // bytes of the response, or all that it has. When they are no HTTP header, the response is only a
  // body: the block is then complete, with a header that says so.
  int32_t AcceptHttp09(std::string_view start);

  bool complete() const { return complete_; }
  // The header as it came, without a NUL. Valid until the next call that changes the block.
  std::string_view text() const { return {text_.data(), text_.size()}; }

  // For the next header. Keeps the memory.
  void Clear();

 private:
  int32_t Append(std::string_view bytes, size_t size_limit);

  std::pmr::vector<char> text_;
  bool complete_ = false;
};

}  // namespace http
