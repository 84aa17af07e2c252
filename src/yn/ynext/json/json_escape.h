// The characters of JSON strings. In both calls `out` may be null, to ask for the length only.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/byte_writer.h"
#include "yn/ynext/util/characters.h"

// Decodes the first character or escape of `in`. What is neither is one byte as it stands.
// KRO_YN_UTIL_ERROR_INSUFFICIENT, with the bytes that it claims in `used`, for one that is not all
// there and for a damaged "\u".
int32_t kroYnUtilJsonGetOneChar(char* out, uint32_t size, const char* in, uint32_t in_length,
                                uint32_t* length, uint32_t* used);

// Decodes a whole string, given without its quotes; `length` counts the NUL. A damaged escape is
// copied. KRO_YN_UTIL_ERROR_INSUFFICIENT without room, and after a complete conversion in which the
// last four digits of a "\u" were no digits.
int32_t kroYnUtilJsonUnescape(char* out, uint32_t size, const char* in, int32_t in_length,
                              uint32_t* length);

namespace kro::yn {

// For the parser; `text` begins with a backslash. A damaged escape never takes the quote that ends
// the string, nor the escape after it.
Character NextJsonEscape(std::string_view text);

// Without the quotes. "/" is escaped too; bytes from 0x7f on are not.
void WriteJsonEscaped(base::ByteWriter& out, std::string_view text);

}  // namespace kro::yn
