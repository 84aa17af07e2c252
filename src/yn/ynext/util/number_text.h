// Converts numbers to text and back, and bytes to hexadecimal digits and back. Nothing in this
// process calls the functions for hexadecimal digits.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

// ---- Numbers from text
//
// The rules are those of strtol: white space and a sign may come first, a `base` of 0 means that
// the text's prefix determines the base, and anything after the number is ignored. `consumed`,
// which may be null, gets the length of the text up to the end of the number. If there is no digit,
// or the type can't hold the value, the result is KRO_YN_ARCH_ERROR_NOT_A_NUMBER, and nothing is
// written.

int32_t kroYnStrToInt32(const char* text, int32_t* value, int32_t base, uint32_t* consumed);
int32_t kroYnStrToUInt32(const char* text, uint32_t* value, int32_t base, uint32_t* consumed);
int32_t kroYnStrToInt64(const char* text, int64_t* value, int32_t base, uint32_t* consumed);
int32_t kroYnStrToUInt64(const char* text, uint64_t* value, int32_t base, uint32_t* consumed);

// ---- Numbers as text
//
// `base` is 2 to 36, and `flags` is a combination of the constants below. If `text` is null, a
// function only stores the length. `length`, which may be null, doesn't include the NUL.

constexpr uint32_t KRO_YN_NUMBER_UPPER_CASE = 1;
constexpr uint32_t KRO_YN_NUMBER_PREFIX = 2;  // "0" in base 8, "0x" in base 16
constexpr uint32_t KRO_YN_NUMBER_PLUS = 4;    // before values above 0

int32_t kroYnInt32ToStr(char* text, uint32_t size, int32_t value, uint32_t base, uint32_t flags,
                        uint32_t* length);
int32_t kroYnUInt32ToStr(char* text, uint32_t size, uint32_t value, uint32_t base, uint32_t flags,
                         uint32_t* length);
int32_t kroYnInt64ToStr(char* text, uint32_t size, int64_t value, uint32_t base, uint32_t flags,
                        uint32_t* length);
int32_t kroYnUInt64ToStr(char* text, uint32_t size, uint64_t value, uint32_t base, uint32_t flags,
                         uint32_t* length);

// ---- Hexadecimal digits

// Returns the value of a hexadecimal digit, or -1 for any other character.
int32_t kroYnHexToInt(char digit);
// Returns the digit for a value from 0 to 15. It is a capital letter if `upper` is 1.
char kroYnIntToHex(int32_t value, int32_t upper);
// Writes two digits for each byte, and a NUL.
int32_t kroYnStrBuildHex(char* text, uint32_t size, const uint8_t* bytes, uint32_t count,
                         int32_t upper);
// Reads a text that consists of hexadecimal digits, and writes one byte for every two. Returns
// KRO_YN_ARCH_ERROR_INVALID_ARGUMENT if the number of digits is odd, or if another character
// occurs.
int32_t kroYnStrParseHex(const char* text, uint8_t* bytes, uint32_t size);
// Does the same as kroYnStrParseHex, but reads only the first `length` characters of `text`.
int32_t kroYnStrnParseHex(const char* text, uint32_t length, uint8_t* bytes, uint32_t size);
