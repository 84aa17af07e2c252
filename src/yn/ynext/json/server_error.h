// Refusals of the online service, whose bodies are {"error":{"code":2105, ...}}.
#pragma once

#include <cstdint>

#include "yn/ynext/json/json_parse.h"

// KRO_YN_SERVER_ERROR_CODE with the body's code; without one KRO_YN_SERVER_ERROR_STATUS with the
// status; KRO_YN_SERVER_ERROR_UNKNOWN where either is out of range. `body` may be null.
int32_t kroYnServerErrorJsonGetErrorCode(int32_t status, const char* body, uint32_t length);

namespace kro::yn {

// The same for a code that came another way.
int32_t ServerErrorOfCode(int64_t code);

}  // namespace kro::yn

struct KroYnServerErrorJsonResult {
  uint8_t found;
  int32_t code;
};

// For a body in chunks. KRO_YN_SERVER_ERROR_JSON_INVALID for a code that is no number of 24 bits.
int32_t kroYnServerErrorJsonParseInit(JsonParseInfo* info, KroYnServerErrorJsonResult* result);
inline constexpr auto kroYnServerErrorJsonParse = kroYnJsonParse;
