// Bytes as text and back, in the alphabet of RFC 4648 with "=" padding and no line breaks.
//
// Neither function knows the size of its output buffer: the caller provides the room named here.
// Both put a zero byte after what they write and answer its length without that zero.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_BASE64_ERROR_NULL = base::ErrorCode(0x80830002);

// `text` has room for 4 characters for every 3 bytes begun, and the zero.
int32_t kroBase64Encoder(char* text, const void* data, uint32_t size);

// `data` has room for 3 bytes for every 4 characters, and the zero; it may begin where `text` does.
//
// Refuses nothing: a foreign character spoils the bytes that it reaches, padding ends the data
// whatever follows, and an incomplete last group is ignored. base/base64.h checks room and text.
int32_t kroBase64Decoder(void* data, const char* text, uint32_t length);
