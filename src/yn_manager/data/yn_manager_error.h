// The account manager's result codes. Those of the libraries below it and of the servers
// (0x82......) pass through unchanged.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_YN_MANAGER_ERROR_ALREADY_INITIALIZED = base::ErrorCode(0x80550001);
constexpr int32_t KRO_YN_MANAGER_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80550002);
constexpr int32_t KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80550003);
// There is no memory, or the caller's buffer is too small for a ticket or a location.
constexpr int32_t KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY = base::ErrorCode(0x80550005);
constexpr int32_t KRO_YN_MANAGER_ERROR_SIGNED_OUT = base::ErrorCode(0x80550006);
constexpr int32_t KRO_YN_MANAGER_ERROR_USER_NOT_FOUND = base::ErrorCode(0x80550007);
constexpr int32_t KRO_YN_MANAGER_ERROR_NOT_SIGNED_UP = base::ErrorCode(0x8055000a);
constexpr int32_t KRO_YN_MANAGER_ERROR_NOT_LOGGED_IN = base::ErrorCode(0x8055000c);
constexpr int32_t KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED = base::ErrorCode(0x8055000d);
constexpr int32_t KRO_YN_MANAGER_ERROR_TITLE_SYSTEM_UPDATE_REQUIRED = base::ErrorCode(0x8055000e);

constexpr int32_t KRO_YN_MANAGER_ERROR_INTERNAL = base::ErrorCode(0x80559b00);
constexpr int32_t KRO_YN_MANAGER_ERROR_BAD_ANSWER = base::ErrorCode(0x80559b01);
constexpr int32_t KRO_YN_MANAGER_ERROR_ABORTED = base::ErrorCode(0x80559b02);
// The cache doesn't have the answer. The blocking call of the same name can get it.
constexpr int32_t KRO_YN_MANAGER_ERROR_NOT_CACHED = base::ErrorCode(0x80559b03);
constexpr int32_t KRO_YN_MANAGER_ERROR_TABLE_FULL = base::ErrorCode(0x80559b04);
constexpr int32_t KRO_YN_MANAGER_ERROR_OTHER_ACCOUNT = base::ErrorCode(0x80559b05);
constexpr int32_t KRO_YN_MANAGER_ERROR_RESULT_ALREADY_SET = base::ErrorCode(0x80559b06);
constexpr int32_t KRO_YN_MANAGER_ERROR_ALREADY_BOUND = base::ErrorCode(0x80559b07);
constexpr int32_t KRO_YN_MANAGER_ERROR_NO_ACCOUNT = base::ErrorCode(0x80559b08);
constexpr int32_t KRO_YN_MANAGER_ERROR_NOT_AVAILABLE = base::ErrorCode(0x80559b0a);
constexpr int32_t KRO_YN_MANAGER_ERROR_SIGNIN_REJECTED = base::ErrorCode(0x80559b0b);
constexpr int32_t KRO_YN_MANAGER_ERROR_OTHER_ENVIRONMENT = base::ErrorCode(0x80559b0c);
constexpr int32_t KRO_YN_MANAGER_ERROR_FILE_SIZE = base::ErrorCode(0x80559b10);
constexpr int32_t KRO_YN_MANAGER_ERROR_FILE_VERSION = base::ErrorCode(0x80559b11);
constexpr int32_t KRO_YN_MANAGER_ERROR_FILE_DIGEST = base::ErrorCode(0x80559b12);
constexpr int32_t KRO_YN_MANAGER_ERROR_NO_ACCOUNT_ID = base::ErrorCode(0x80559b13);
constexpr int32_t KRO_YN_MANAGER_ERROR_NO_ONLINE_ID = base::ErrorCode(0x80559b14);

// Another thread is in a blocking call with this request id.
constexpr int32_t KRO_YN_MANAGER_ERROR_REQUEST_IN_USE = base::ErrorCode(0x80559d03);
constexpr int32_t KRO_YN_MANAGER_ERROR_TOO_MANY_REQUESTS = base::ErrorCode(0x80559d05);

// Power control has no slot for the manager's name, or the disk is not mounted although it should
// be.
constexpr int32_t KRO_YN_MANAGER_ERROR_NO_DISK = -1;

// A server's own error code is added to this one, unless it is the authorisation server's.
constexpr int32_t KRO_YN_MANAGER_SERVER_ERROR_CODE = base::ErrorCode(0x82000000);
// The authorisation server does not accept the refresh token or the password.
constexpr int32_t KRO_YN_MANAGER_SERVER_ERROR_INVALID_GRANT = base::ErrorCode(0x82e00014);
