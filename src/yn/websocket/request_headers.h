// The header lines that the caller adds to the handshake's request. All calls are safe from any
// thread. They throw std::bad_alloc if there is no memory.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/byte_writer.h"
#include "base/mutex.h"

namespace KroYnWebSocket {

// Returns true if the text contains a line end. In the request, such a text could add a line of its
// own.
inline bool BreaksLine(std::string_view text) { return text.find_first_of("\r\n") != text.npos; }

class RequestHeaders {
 public:
  explicit RequestHeaders(std::pmr::memory_resource* memory) : lines_(memory) {}

  // Does what kroYnWebSocketSetHttpRequestHeader does.
  int32_t Set(std::span<const char* const> names, std::span<const char* const> values);
  // Does what kroYnWebSocketAddHttpRequestHeader does.
  int32_t Add(std::string_view name, std::string_view value);
  // Does what kroYnWebSocketRemoveHttpRequestHeader does.
  int32_t Remove(std::string_view name);

  // Writes the lines into the request.
  void Write(base::ByteWriter& out) const;

 private:
  using Lines = std::pmr::vector<std::pair<std::pmr::string, std::pmr::string>>;
  static int32_t Append(Lines& lines, std::string_view name, std::string_view value);

  mutable base::Mutex lock_;
  Lines lines_ GUARDED_BY(lock_);
};

}  // namespace KroYnWebSocket
