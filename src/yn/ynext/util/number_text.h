// Numbers as texts and back, and bytes as hexadecimal digits.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

// By the C library's rules: white space, a sign, base 0 for a base by prefix; what follows the
// number is left alone. `consumed` may be null. KRO_YN_ARCH_ERROR_NOT_A_NUMBER without a digit, and
// for a value that the type cannot hold; nothing is written then.
int32_t kroYnStrToInt32(const char* text, int32_t* value, int32_t base, uint32_t* consumed);
int32_t kroYnStrToUInt32(const char* text, uint32_t* value, int32_t base, uint32_t* consumed);
int32_t kroYnStrToInt64(const char* text, int64_t* value, int32_t base, uint32_t* consumed);
int32_t kroYnStrToUInt64(const char* text, uint64_t* value, int32_t base, uint32_t* consumed);

constexpr uint32_t KRO_YN_NUMBER_UPPER_CASE = 1;
constexpr uint32_t KRO_YN_NUMBER_PREFIX = 2;  // "0" in base 8, "0x" in base 16
constexpr uint32_t KRO_YN_NUMBER_PLUS = 4;    // before values above 0

// Bases 2 to 36. A null `text` only measures. `length`, which may be null, does not count the NUL.
int32_t kroYnInt32ToStr(char* text, uint32_t size, int32_t value, uint32_t base, uint32_t flags,
                        uint32_t* length);
int32_t kroYnUInt32ToStr(char* text, uint32_t size, uint32_t value, uint32_t base, uint32_t flags,
                         uint32_t* length);
int32_t kroYnInt64ToStr(char* text, uint32_t size, int64_t value, uint32_t base, uint32_t flags,
                        uint32_t* length);
int32_t kroYnUInt64ToStr(char* text, uint32_t size, uint64_t value, uint32_t base, uint32_t flags,
                         uint32_t* length);

// -1 for what is no digit.
int32_t kroYnHexToInt(char digit);
// Letters are capitals when `upper` is 1.
char kroYnIntToHex(int32_t value, int32_t upper);
// Two digits a byte, and a NUL.
int32_t kroYnStrBuildHex(char* text, uint32_t size, const uint8_t* bytes, uint32_t count,
                         int32_t upper);
// Half as many bytes as there are digits. KRO_YN_ARCH_ERROR_INVALID_ARGUMENT for an odd length and
// for what is no digit.
int32_t kroYnStrParseHex(const char* text, uint8_t* bytes, uint32_t size);
int32_t kroYnStrnParseHex(const char* text, uint32_t length, uint8_t* bytes, uint32_t size);
