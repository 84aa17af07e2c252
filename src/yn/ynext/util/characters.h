// Characters in UTF-8: counting them, and what the JSON and the XML decoder have in common.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "base/byte_writer.h"
#include "yn/ynext/yn_error.h"

// KRO_YN_UTIL_ERROR_INVALID_CHARACTER for broken UTF-8, and for control characters other than tab,
// line feed and carriage return.
int32_t kroYnUtilNumChars(const char* text);
// Counted from 0; the NUL of a text that is shorter.
int32_t kroYnUtilGetNthChar(int32_t n, const char* text, const char** position);

namespace kro::yn {

// The bytes of the first character of `text`; 0 if it is one that kroYnUtilNumChars refuses.
size_t PrintableLength(std::string_view text);

// The first character of a text, decoded.
struct Character {
  enum Status { kWhole, kIncomplete, kDamaged };

  static Character Of(std::string_view bytes, uint32_t used);
  std::string_view text() const { return {bytes, length}; }

  Status status;
  uint32_t used;  // bytes of the source; of an incomplete one, how many it needs
  uint32_t length = 0;
  char bytes[4] = {};
};

// For a text that is not empty. A byte that begins no sequence is a character by itself.
Character DecodeUtf8(std::string_view text);

// The frame of the public calls that decode one character.
int32_t GetOneChar(Character (*decode)(std::string_view), char* out, uint32_t size, const char* in,
                   uint32_t in_length, uint32_t* length, uint32_t* used);

// The same for those that convert a whole text.
int32_t ConvertText(int32_t (*convert)(std::string_view, base::ByteWriter&), char* out,
                    uint32_t size, const char* in, int32_t in_length, uint32_t* length);

// Adds `piece` to the `*count` bytes in `field`. False if it had to be cut, which is done between
// two characters.
bool AppendCharacters(std::span<char> field, uint32_t* count, std::string_view piece);

}  // namespace kro::yn
