// What the JSON and the XML parser have in common: they take their text in chunks, and see the same
// text wherever it was split.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

#include "yn/ynext/util/characters.h"

namespace kro::yn {

// The beginning of an escape that a chunk ended in. It lies in the caller's record, at first as
// zeros.
struct ChunkCarry {
  char bytes[12];  // the longest escape
  uint32_t length;
};

// The base of a parser for the time of one chunk.
class ChunkReader {
 public:
  // Calls `step()` until `chunk` is used up, or a step has failed. What is carried grows a byte at
  // a time, and whatever its escape turns out not to use is read as any other text.
  int32_t Feed(ChunkCarry& carry, const char* chunk, int32_t length, auto step) {
    for (int32_t fed = 0; fed < length;) {
      if (carry.length == 0) {
        text_ = std::string_view(chunk + fed, length - fed);
        fed = length;
      } else {
        carry.bytes[carry.length] = chunk[fed++];
        text_ = {carry.bytes, carry.length + 1};
      }
      starved_ = false;
      while (!text_.empty() && !starved_ && result_ >= 0) step();
      if (result_ < 0) return result_;
      carry.length = text_.size();
      memmove(carry.bytes, text_.data(), carry.length);
    }
    return 0;
  }

 protected:
  char Take() {
    const char byte = text_.front();
    text_.remove_prefix(1);
    return byte;
  }

  // One that is not all there gives no bytes, and is left to be carried.
  Character TakeEscape(Character (*decode)(std::string_view)) {
    const Character escape = decode(text_);
    starved_ = escape.status == Character::kIncomplete;
    if (!starved_) text_.remove_prefix(escape.used);
    return escape;
  }

  std::string_view text_;  // what is left
  int32_t result_ = 0;     // a negative one ends the parse

 private:
  bool starved_ = false;
};

}  // namespace kro::yn
