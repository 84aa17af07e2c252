// For the parsers that take their text in chunks: an escape that one chunk ends in waits here for
// the next, so that they see the same text wherever it was split.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

namespace kro::yn {

// All zeros is an empty one.
struct ChunkCarry {
  static constexpr size_t kLongestEscape = 12;

  // `read(&text)` takes all of `text` but the beginning of one escape, or fails.
  int32_t Feed(std::string_view chunk, auto read) {
    while (!chunk.empty()) {
      std::string_view text = chunk;
      if (length == 0) {
        chunk = {};
      } else {
        bytes[length++] = chunk.front();
        chunk.remove_prefix(1);
        text = {bytes, length};
      }
      length = 0;
      if (const int32_t result = read(&text); result < 0) return result;
      length = text.size();
      memmove(bytes, text.data(), length);
    }
    return 0;
  }

  char bytes[kLongestEscape];
  uint32_t length;
};

}  // namespace kro::yn
