// Error codes for requests that the online service has refused. Its answer then has a body such as
// {"error":{"code":2105, ...}}.
#pragma once

#include <cstdint>

#include "yn/ynext/json/json_parse.h"

// Returns the error code for a refusal. It is KRO_YN_SERVER_ERROR_CODE plus the code in the body.
// If the body has none, it is KRO_YN_SERVER_ERROR_STATUS plus the HTTP status. A code or status
// that is out of range gives KRO_YN_SERVER_ERROR_UNKNOWN. `body` may be null.
int32_t kroYnServerErrorJsonGetErrorCode(int32_t status, const char* body, uint32_t length);

namespace kro::yn {

// Returns the error code for a server's `code` that didn't come in such a body.
int32_t ServerErrorOfCode(int64_t code);

}  // namespace kro::yn

struct KroYnServerErrorJsonResult {
  uint8_t found;
  int32_t code;
};

// Prepares `info` to find the code in a body that comes in chunks; kroYnServerErrorJsonParse then
// takes the chunks. Gives KRO_YN_SERVER_ERROR_JSON_INVALID for a code that is no number of 24 bits.
int32_t kroYnServerErrorJsonParseInit(JsonParseInfo* info, KroYnServerErrorJsonResult* result);
inline constexpr auto kroYnServerErrorJsonParse = kroYnJsonParse;
