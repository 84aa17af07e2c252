// The common part of the JSON parser and the XML parser. They take their text in chunks, and report
// the same things wherever the text is split.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

#include "yn/ynext/util/characters.h"

namespace kro::yn {

// The beginning of an escape whose end is in the next chunk. It is a part of the caller's record,
// and the caller sets it to zeros before the first chunk.
struct ChunkCarry {
  char bytes[12];  // enough for the longest escape
  uint32_t length;
};

// The base class of a parser object, which exists only while one chunk is parsed.
class ChunkReader {
 public:
  // Calls `step()`, which reads from `text_`, until the chunk is used up or a step has failed. If
  // the last chunk ended inside an escape, the new chunk first completes it, byte by byte. Bytes
  // that turn out not to belong to the escape are read as ordinary text.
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
  // Removes the next byte from the text and returns it.
  char Take() {
    const char byte = text_.front();
    text_.remove_prefix(1);
    return byte;
  }

  // Removes the next escape from the text and returns it decoded. If the escape isn't complete, the
  // result is empty, and the escape is kept for the next chunk.
  Character TakeEscape(Character (*decode)(std::string_view)) {
    const Character escape = decode(text_);
    starved_ = escape.status == Character::kIncomplete;
    if (!starved_) text_.remove_prefix(escape.used);
    return escape;
  }

  std::string_view text_;  // the part of the chunk that is still to be read
  int32_t result_ = 0;     // a negative one ends the parse

 private:
  bool starved_ = false;
};

}  // namespace kro::yn
