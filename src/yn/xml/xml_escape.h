// The five predefined entities of XML. `out` may be null, to ask for the length only; one that is
// too small gives KRO_YN_UTIL_ERROR_INSUFFICIENT.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/ynext/util/characters.h"

// Decodes the first character or entity of `in`. What is neither is one byte as it stands.
// KRO_YN_UTIL_ERROR_INSUFFICIENT, with the bytes that it needs in `used`, for too short a text.
int32_t kroYnUtilXmlGetOneChar(char* out, uint32_t size, const char* in, uint32_t in_length,
                               uint32_t* length, uint32_t* used);

// Whole texts; `length` counts the NUL. Escaping refuses what kroYnUtilNumChars does.
int32_t kroYnUtilXmlEscape(char* out, uint32_t size, const char* in, int32_t in_length,
                           uint32_t* length);
int32_t kroYnUtilXmlUnescape(char* out, uint32_t size, const char* in, int32_t in_length,
                             uint32_t* length);

namespace kro::yn {

// For the tokenizer; `text` begins with "&". Incomplete only while it may still become an entity.
Character NextXmlEntity(std::string_view text);

}  // namespace kro::yn
