// Escapes and unescapes the five characters for which XML has predefined entities, such as "&lt;".
//
// If `out` is null, a function only stores the length. If it is too small, the result is
// KRO_YN_UTIL_ERROR_INSUFFICIENT.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/ynext/util/characters.h"

// Decodes the first character or entity of `in`, and stores in `used` how many bytes of `in` it
// takes. A byte that begins neither is taken as it stands. If the text is too short to tell, the
// result is KRO_YN_UTIL_ERROR_INSUFFICIENT, and `used` says how many bytes are needed.
int32_t kroYnUtilXmlGetOneChar(char* out, uint32_t size, const char* in, uint32_t in_length,
                               uint32_t* length, uint32_t* used);

// Escapes a whole text. `length` counts the NUL. A character that kroYnUtilNumChars refuses is
// refused here too.
int32_t kroYnUtilXmlEscape(char* out, uint32_t size, const char* in, int32_t in_length,
                           uint32_t* length);
// Unescapes a whole text. `length` counts the NUL.
int32_t kroYnUtilXmlUnescape(char* out, uint32_t size, const char* in, int32_t in_length,
                             uint32_t* length);

namespace kro::yn {

// Decodes the entity that `text` begins with, for the tokenizer. `text` begins with "&". The result
// is incomplete only if more text could still turn it into an entity.
Character NextXmlEntity(std::string_view text);

}  // namespace kro::yn
