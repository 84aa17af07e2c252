// Base64 in the standard alphabet, with padding, and in that for URLs, whose padding is not written
// and may be missing. Each call returns a number of bytes, and none writes a NUL.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

// `text` has room for four characters for each three bytes begun.
int32_t kroYnBase64Encoder(const uint8_t* bytes, char* text, uint32_t count);
int32_t kroYnBase64UrlEncoder(const uint8_t* bytes, char* text, uint32_t count);

// KRO_YN_ARCH_ERROR_BASE64_LENGTH without room, and for a standard text that is not one or more
// whole groups. KRO_YN_ARCH_ERROR_BASE64_CHARACTER for all else that is wrong.
int32_t kroYnBase64Decoder(const char* text, uint32_t length, uint8_t* bytes, uint32_t size);
int32_t kroYnBase64UrlDecoder(const char* text, uint32_t length, uint8_t* bytes, uint32_t size);
int32_t kroYnBase64GetDecodeSize(const char* text, uint32_t length);
int32_t kroYnBase64UrlGetDecodeSize(const char* text, uint32_t length);
