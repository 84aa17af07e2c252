// Error codes for requests that the online service has refused. Its answer then has a body such as
// {"error":{"code":2105, ...}}.
#pragma once

#include <cstdint>

#include "yn/ynext/json/json_parse.h"

// Returns the error code for a refusal. It is KRO_YN_SERVER_ERROR_CODE plus the code in the body.
// If the body has no code of up to 24 bits, it is KRO_YN_SERVER_ERROR_STATUS plus the HTTP status.
// If the code is 0xc00000 or more, or the status isn't between 100 and 599, it is
// KRO_YN_SERVER_ERROR_UNKNOWN. `body` may be null.
int32_t kroYnServerErrorJsonGetErrorCode(int32_t status, const char* body, uint32_t length);

namespace kro::yn {

// Returns the error code for a `code` that a server has sent in another form. It is
// KRO_YN_SERVER_ERROR_CODE plus `code`, or KRO_YN_SERVER_ERROR_UNKNOWN if `code` is out of range.
int32_t ServerErrorOfCode(int64_t code);

}  // namespace kro::yn

struct KroYnServerErrorJsonResult {
  uint8_t found;
  int32_t code;
};

// Prepares `info` to find the code in a body that comes in chunks. `result` gets the code, so it
// has to last until the last chunk.
int32_t kroYnServerErrorJsonParseInit(JsonParseInfo* info, KroYnServerErrorJsonResult* result);
// Parses the next chunk of the body. Returns KRO_YN_SERVER_ERROR_JSON_INVALID if the code isn't a
// number of up to 24 bits.
inline constexpr auto kroYnServerErrorJsonParse = kroYnJsonParse;
