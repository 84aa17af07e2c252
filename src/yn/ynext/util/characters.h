// Characters in UTF-8: functions to count them, and the common parts of the JSON decoder and the
// XML decoder.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "base/byte_writer.h"
#include "yn/ynext/yn_error.h"

// Returns the number of characters, or KRO_YN_UTIL_ERROR_INVALID_CHARACTER for broken UTF-8 and for
// control characters other than tab, line feed and carriage return.
int32_t kroYnUtilNumChars(const char* text);
// Finds the character with the number `n`, counted from 0, or the NUL if the text is shorter.
// `position` may be null.
int32_t kroYnUtilGetNthChar(int32_t n, const char* text, const char** position);

namespace kro::yn {

// Returns how many bytes the first character of `text` has, or 0 if kroYnUtilNumChars would refuse
// it.
size_t PrintableLength(std::string_view text);

// A character that has been decoded from the beginning of a text.
struct Character {
  enum Status { kWhole, kIncomplete, kDamaged };

  // Returns a whole character made of `bytes`, for which `used` bytes of the source were read.
  static Character Of(std::string_view bytes, uint32_t used);
  std::string_view text() const { return {bytes, length}; }

  Status status;
  // How many bytes of the source the character takes. If it is incomplete, how many it needs.
  uint32_t used;
  uint32_t length = 0;
  char bytes[4] = {};
};

// Decodes the first character of `text`, which must not be empty. A byte that begins no valid
// sequence counts as a character of its own.
Character DecodeUtf8(std::string_view text);

// Does what kroYnUtilJsonGetOneChar and kroYnUtilXmlGetOneChar have in common: checks the
// arguments, decodes one character with `decode`, and stores the outputs.
int32_t GetOneChar(Character (*decode)(std::string_view), char* out, uint32_t size, const char* in,
                   uint32_t in_length, uint32_t* length, uint32_t* used);

// Does what the public functions that convert a whole text have in common: checks the arguments,
// converts with `convert`, and appends the NUL.
int32_t ConvertText(int32_t (*convert)(std::string_view, base::ByteWriter&), char* out,
                    uint32_t size, const char* in, int32_t in_length, uint32_t* length);

// Appends `piece` to the `*count` bytes that `field` already holds. If it doesn't fit, it is cut
// between two characters, and the result is false.
bool AppendCharacters(std::span<char> field, uint32_t* count, std::string_view piece);

}  // namespace kro::yn
