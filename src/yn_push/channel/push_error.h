// The push client's result codes. Its functions also return the codes of the libraries that they
// call, unchanged, and KRO_YN_SERVER_ERROR_* (yn/ynext/yn_error.h) when the online service has
// refused a request.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_YN_PUSH_ERROR_UNKNOWN = base::ErrorCode(0x8055a000);
constexpr int32_t KRO_YN_PUSH_ERROR_ALREADY_INITIALIZED = base::ErrorCode(0x8055a001);
constexpr int32_t KRO_YN_PUSH_ERROR_NOT_INITIALIZED = base::ErrorCode(0x8055a002);
constexpr int32_t KRO_YN_PUSH_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x8055a003);
constexpr int32_t KRO_YN_PUSH_ERROR_OUT_OF_MEMORY = base::ErrorCode(0x8055a004);
constexpr int32_t KRO_YN_PUSH_ERROR_ALREADY_STARTED = base::ErrorCode(0x8055a008);

// The answer to a lookup lacks a member, or has one of the wrong type.
constexpr int32_t KRO_YN_PUSH_ERROR_BAD_RESPONSE = base::ErrorCode(0x8055a005);
// A packet is not a JSON object, or lacks its method or transaction id.
constexpr int32_t KRO_YN_PUSH_ERROR_BAD_PACKET = base::ErrorCode(0x8055a006);
// A packet lacks another member, or has one of the wrong type.
constexpr int32_t KRO_YN_PUSH_ERROR_BAD_MEMBER = base::ErrorCode(0x8055a007);
// A transaction id is not one that this client gives out.
constexpr int32_t KRO_YN_PUSH_ERROR_BAD_TRAN_ID = base::ErrorCode(0x8055a01b);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_RETURN_CODE = base::ErrorCode(0x8055a01c);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_ERROR_SOURCE = base::ErrorCode(0x8055a01d);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_QUERY = base::ErrorCode(0x8055a01e);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_BASE_URL = base::ErrorCode(0x8055a025);
constexpr int32_t KRO_YN_PUSH_ERROR_DATA_TYPE_TOO_LONG = base::ErrorCode(0x8055a026);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_RETRY_INTERVAL = base::ErrorCode(0x8055a028);
constexpr int32_t KRO_YN_PUSH_ERROR_CLOSED_BY_SERVER = base::ErrorCode(0x8055a029);
// The service has refused a request in version 1.0 of the protocol, which has no codes.
constexpr int32_t KRO_YN_PUSH_ERROR_SERVER = base::ErrorCode(0x8055a00e);

// The control thread is not running.
constexpr int32_t KRO_YN_PUSH_ERROR_CTL_STATE = base::ErrorCode(0x8055a00b);
// The session is not yet established, or has ended.
constexpr int32_t KRO_YN_PUSH_ERROR_SESSION_STATE = base::ErrorCode(0x8055a00c);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_USER_TO_CONNECT = base::ErrorCode(0x8055a00f);
constexpr int32_t KRO_YN_PUSH_ERROR_ABORTED = base::ErrorCode(0x8055a010);
constexpr int32_t KRO_YN_PUSH_ERROR_DISCONNECTED = base::ErrorCode(0x8055a011);
constexpr int32_t KRO_YN_PUSH_ERROR_STOPPED = base::ErrorCode(0x8055a015);
constexpr int32_t KRO_YN_PUSH_ERROR_NOT_CONNECTED = base::ErrorCode(0x8055a01a);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_NETWORK = base::ErrorCode(0x8055a02a);
constexpr int32_t KRO_YN_PUSH_ERROR_NOT_SIGNED_IN = base::ErrorCode(0x8055a02b);

constexpr int32_t KRO_YN_PUSH_ERROR_TOO_MANY_USERS = base::ErrorCode(0x8055a00d);
constexpr int32_t KRO_YN_PUSH_ERROR_REQUEST_TIMEOUT = base::ErrorCode(0x8055a012);
constexpr int32_t KRO_YN_PUSH_ERROR_USER_NOT_FOUND = base::ErrorCode(0x8055a013);
constexpr int32_t KRO_YN_PUSH_ERROR_USER_NOT_ONLINE = base::ErrorCode(0x8055a014);
constexpr int32_t KRO_YN_PUSH_ERROR_QUERY_CLIENT_ERROR = base::ErrorCode(0x8055a01f);
constexpr int32_t KRO_YN_PUSH_ERROR_QUERY_UNKNOWN_ERROR = base::ErrorCode(0x8055a020);
constexpr int32_t KRO_YN_PUSH_ERROR_QUERY_BAD_RESPONSE = base::ErrorCode(0x8055a021);
constexpr int32_t KRO_YN_PUSH_ERROR_NO_LOGIN_TIME = base::ErrorCode(0x8055a022);
constexpr int32_t KRO_YN_PUSH_ERROR_USER_REQUEST_TIMEOUT = base::ErrorCode(0x8055a023);
