// Converts the characters of JSON strings: decodes their escapes, and writes them.
//
// In the two kroYnUtil functions, `out` may be null if only the length is needed.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/byte_writer.h"
#include "yn/ynext/util/characters.h"

// Decodes the first character or escape of `in`, and stores in `used` how many bytes of `in` it
// takes. A byte that begins neither is copied unchanged. Returns KRO_YN_UTIL_ERROR_INSUFFICIENT if
// `out` is too small, if the character is incomplete, or if it is a "\u" escape with wrong digits.
// In the last two cases, `used` is the number of bytes that the character should have.
int32_t kroYnUtilJsonGetOneChar(char* out, uint32_t size, const char* in, uint32_t in_length,
                                uint32_t* length, uint32_t* used);

// Decodes a whole string, given without its quotes. `length` includes the NUL. A damaged escape is
// copied unchanged. Returns KRO_YN_UTIL_ERROR_INSUFFICIENT if `out` is too small. Returns that code
// too if the last of the "\u" escapes has wrong digits, but `out` then holds the whole string.
// Wrong digits in an earlier one don't change the result.
int32_t kroYnUtilJsonUnescape(char* out, uint32_t size, const char* in, int32_t in_length,
                              uint32_t* length);

namespace kro::yn {

// Decodes the escape that `text` begins with, for the parser. A damaged escape is assumed to end
// before the next quote or backslash, so that the parser doesn't miss the end of the string.
Character NextJsonEscape(std::string_view text);

// Writes the content of a JSON string, without the quotes around it. "/" is escaped too. Bytes from
// 0x7f on are written unchanged.
void WriteJsonEscaped(base::ByteWriter& out, std::string_view text);

}  // namespace kro::yn
