// Result codes of the online platform library's runtime, parsers and transactions.
#pragma once

#include <cstdint>

#include "base/result.h"

// ---- The whole library

constexpr int32_t KRO_YN_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80550003);
constexpr int32_t KRO_YN_ERROR_UNKNOWN_PLATFORM_TYPE = base::ErrorCode(0x80550004);
constexpr int32_t KRO_YN_ERROR_OUT_OF_MEMORY = base::ErrorCode(0x80550005);

// ---- Parsers, texts and ids

constexpr int32_t KRO_YN_UTIL_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80550601);
// The caller's buffer is too small, or the input ends too early.
constexpr int32_t KRO_YN_UTIL_ERROR_INSUFFICIENT = base::ErrorCode(0x80550602);
constexpr int32_t KRO_YN_UTIL_ERROR_PARSER_FAILED = base::ErrorCode(0x80550603);
constexpr int32_t KRO_YN_UTIL_ERROR_INVALID_JID = base::ErrorCode(0x80550604);
constexpr int32_t KRO_YN_UTIL_ERROR_INVALID_YN_ID = base::ErrorCode(0x80550605);
constexpr int32_t KRO_YN_UTIL_ERROR_INVALID_CHARACTER = base::ErrorCode(0x80550608);
constexpr int32_t KRO_YN_UTIL_ERROR_NOT_MATCH = base::ErrorCode(0x80550609);
constexpr int32_t KRO_YN_UTIL_ERROR_INVALID_TITLE_ID = base::ErrorCode(0x8055060a);

// ---- Refusals by the online service

// The service's own error code is added to this one.
constexpr int32_t KRO_YN_SERVER_ERROR_CODE = base::ErrorCode(0x82000000);
// The HTTP status is added to this one.
constexpr int32_t KRO_YN_SERVER_ERROR_STATUS = base::ErrorCode(0x82f00000);
constexpr int32_t KRO_YN_SERVER_ERROR_UNKNOWN = base::ErrorCode(0x82ffffff);
constexpr int32_t KRO_YN_SERVER_ERROR_JSON_INVALID = base::ErrorCode(0x80559c02);

// ---- Heaps, texts, clocks and timers

constexpr int32_t KRO_YN_ARCH_ERROR_NO_BLOCK = -1;
constexpr int32_t KRO_YN_ARCH_ERROR_CALLOUT_NOT_INITIALIZED = base::ErrorCode(0x80558001);
constexpr int32_t KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_INITIALIZED = base::ErrorCode(0x80558002);
constexpr int32_t KRO_YN_ARCH_ERROR_BASE64_LENGTH = base::ErrorCode(0x80558003);
constexpr int32_t KRO_YN_ARCH_ERROR_BASE64_CHARACTER = base::ErrorCode(0x80558004);
constexpr int32_t KRO_YN_ARCH_ERROR_NULL_RECORD = base::ErrorCode(0x80558005);
constexpr int32_t KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_STARTED = base::ErrorCode(0x80558006);
constexpr int32_t KRO_YN_ARCH_ERROR_BUFFER_TOO_SMALL = base::ErrorCode(0x80558008);
constexpr int32_t KRO_YN_ARCH_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80558009);
constexpr int32_t KRO_YN_ARCH_ERROR_HEAP = base::ErrorCode(0x8055800a);
constexpr int32_t KRO_YN_ARCH_ERROR_TIMED_OUT = base::ErrorCode(0x8055800b);
constexpr int32_t KRO_YN_ARCH_ERROR_NOT_A_NUMBER = base::ErrorCode(0x8055800e);

// ---- The classes of kro::yn

constexpr int32_t KRO_YN_EXT_ERROR_UNKNOWN = base::ErrorCode(0x80559e00);
constexpr int32_t KRO_YN_EXT_ERROR_ALREADY_INITIALIZED = base::ErrorCode(0x80559e03);
constexpr int32_t KRO_YN_EXT_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80559e04);
constexpr int32_t KRO_YN_EXT_ERROR_ID_IN_USE = base::ErrorCode(0x80559e05);
constexpr int32_t KRO_YN_EXT_ERROR_ALREADY_STARTED = base::ErrorCode(0x80559e06);
constexpr int32_t KRO_YN_EXT_ERROR_NOT_STARTED = base::ErrorCode(0x80559e07);
constexpr int32_t KRO_YN_EXT_ERROR_ID_NOT_FOUND = base::ErrorCode(0x80559e08);
constexpr int32_t KRO_YN_EXT_ERROR_OUT_OF_MEMORY = base::ErrorCode(0x80559e09);
constexpr int32_t KRO_YN_EXT_ERROR_RING_NO_ROOM = base::ErrorCode(0x80559e0a);
constexpr int32_t KRO_YN_EXT_ERROR_RING_NO_DATA = base::ErrorCode(0x80559e0b);
constexpr int32_t KRO_YN_EXT_ERROR_JSON_STRUCTURE = base::ErrorCode(0x80559e0c);
constexpr int32_t KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL = base::ErrorCode(0x80559e0d);
constexpr int32_t KRO_YN_EXT_ERROR_OUT_OF_RANGE = base::ErrorCode(0x80559e0e);
constexpr int32_t KRO_YN_EXT_ERROR_HANDLE_BUSY = base::ErrorCode(0x80559e0f);
constexpr int32_t KRO_YN_EXT_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80559e11);
constexpr int32_t KRO_YN_EXT_ERROR_POOL_FULL = base::ErrorCode(0x80559e12);
constexpr int32_t KRO_YN_EXT_ERROR_NOT_IN_POOL = base::ErrorCode(0x80559e13);
constexpr int32_t KRO_YN_EXT_ERROR_ABORTED = base::ErrorCode(0x80559e14);
constexpr int32_t KRO_YN_EXT_ERROR_EMPTY = base::ErrorCode(0x80559e16);
constexpr int32_t KRO_YN_EXT_ERROR_USER_NOT_FOUND = base::ErrorCode(0x80559e2a);
constexpr int32_t KRO_YN_EXT_ERROR_NO_ACCOUNT_ID = base::ErrorCode(0x80559e2b);
