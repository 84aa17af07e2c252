// The system's own functions for Base64. They turn bytes into text and back, using the alphabet of
// RFC 4648, with "=" padding and no line breaks. New code of ours uses base/base64.h, which checks
// its input.
//
// The functions don't know how large the output buffer is. It must be as large as their comments
// say.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_BASE64_ERROR_NULL = base::ErrorCode(0x80830002);

// Turns `size` bytes of `data` into text, with a zero byte at its end. Returns the length of the
// text without that byte. `text` needs room for 4 characters for every 3 bytes (the last 3 may be
// incomplete) and for the zero byte.
int32_t kroBase64Encoder(char* text, const void* data, uint32_t size);

// Turns text back into bytes, with a zero byte after them. Returns how many bytes it has written,
// not counting the zero byte. `data` needs room for 3 bytes for every 4 characters and for the zero
// byte. It may be the same memory as `text`.
//
// Doesn't notice when `text` is not Base64. A character that doesn't belong there produces wrong
// bytes, the text ends at the first "=", and an incomplete group of 4 characters at its end is
// ignored.
int32_t kroBase64Decoder(void* data, const char* text, uint32_t length);
