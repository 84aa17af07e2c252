#include "http/header/chunk_lines.h"

#include <cstdio>

namespace http {

std::string _kroHttpBuildChunkHeader(uint32_t size) {
  char line[sizeof("ffffffff\r\n")];
  snprintf(line, sizeof(line), "%x\r\n", size);
  return line;
}

bool LineSkipper::Skip(std::string_view& received) {
  bool ended = false;
  while (!received.empty() && !ended) {
    const char c = received.front();
    ended = return_seen_ && c == '\n';
    return_seen_ = return_seen_ || c == '\r';
    received.remove_prefix(1);
    length_++;
  }
  return ended;
}

}  // namespace http
