// The HTTP library's result codes.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace http {

// Also for a caller's buffer that a URL does not fit in.
constexpr int32_t kNoMemory = base::ErrorCode(0x80431022);
constexpr int32_t kNotFound = base::ErrorCode(0x80431025);
constexpr int32_t kUnknownScheme = base::ErrorCode(0x80431061);
constexpr int32_t kBadResponse = base::ErrorCode(0x80431064);
constexpr int32_t kResponseHeaderTooLong = base::ErrorCode(0x80431073);
constexpr int32_t kBufferTooSmall = base::ErrorCode(0x80431104);
constexpr int32_t kBadArgument = base::ErrorCode(0x804311fe);

// Of the parsers of response headers.
constexpr int32_t kNoSuchField = base::ErrorCode(0x80432025);
constexpr int32_t kBadStatusLine = base::ErrorCode(0x80432060);
constexpr int32_t kBadParserArgument = base::ErrorCode(0x804321fe);

constexpr int32_t kBadUri = base::ErrorCode(0x80433060);

}  // namespace http
