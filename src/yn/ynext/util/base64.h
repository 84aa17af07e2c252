// Base64 in two alphabets: the standard one, with padding, and the one for URLs, which needs none.
// Every function returns a number of bytes or a failure, and none writes a NUL. Nothing in this
// process calls these functions.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

// Encodes `count` bytes and returns the text's length. `text` must have room for four characters
// for every three bytes, rounded up.
int32_t kroYnBase64Encoder(const uint8_t* bytes, char* text, uint32_t count);
// Encodes `count` bytes for a URL, without padding, and returns the text's length. `text` needs no
// more room than for kroYnBase64Encoder.
int32_t kroYnBase64UrlEncoder(const uint8_t* bytes, char* text, uint32_t count);

// Decodes a text and returns the number of bytes. Returns KRO_YN_ARCH_ERROR_BASE64_LENGTH if
// `bytes` is too small, or if the text is empty or its length isn't a multiple of four. Returns
// KRO_YN_ARCH_ERROR_BASE64_CHARACTER if anything else is wrong with the text.
int32_t kroYnBase64Decoder(const char* text, uint32_t length, uint8_t* bytes, uint32_t size);
// Decodes a text from a URL, with or without padding, and returns the number of bytes. Returns
// KRO_YN_ARCH_ERROR_BASE64_LENGTH if `bytes` is too small, and KRO_YN_ARCH_ERROR_BASE64_CHARACTER
// for a damaged text.
int32_t kroYnBase64UrlDecoder(const char* text, uint32_t length, uint8_t* bytes, uint32_t size);
// Returns what kroYnBase64Decoder would return if there were enough room.
int32_t kroYnBase64GetDecodeSize(const char* text, uint32_t length);
// Returns what kroYnBase64UrlDecoder would return if there were enough room.
int32_t kroYnBase64UrlGetDecodeSize(const char* text, uint32_t length);
