// The caller's own lines of the handshake's request. Safe from any thread. Throws std::bad_alloc.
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

// Whether the text would end its line of the request, and begin one of its own.
inline bool BreaksLine(std::string_view text) { return text.find_first_of("\r\n") != text.npos; }

class RequestHeaders {
 public:
  explicit RequestHeaders(std::pmr::memory_resource* memory) : lines_(memory) {}

  // What they promise: websocket.h.
  int32_t Set(std::span<const char* const> names, std::span<const char* const> values);
  int32_t Add(std::string_view name, std::string_view value);
  int32_t Remove(std::string_view name);

  void Write(base::ByteWriter& out) const;

 private:
  using Lines = std::pmr::vector<std::pair<std::pmr::string, std::pmr::string>>;
  static int32_t Append(Lines& lines, std::string_view name, std::string_view value);

  mutable base::Mutex lock_;
  Lines lines_ GUARDED_BY(lock_);
};

}  // namespace KroYnWebSocket
