// The WebSocket client's result codes. Codes of the socket layer, the SSL library and the HTTP
// header parser are passed on unchanged.
#pragma once

#include <cstdint>

#include "base/result.h"

// An argument is wrong, the handle names no connection, or a text for the request contains a line
// end.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80559f03);
// There is no memory, or a request or message is too large for its buffer.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY = base::ErrorCode(0x80559f04);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_INVALID_STATE = base::ErrorCode(0x80559f05);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_ABORTED = base::ErrorCode(0x80559f06);
// The server has answered the handshake with a status other than 101.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_STATUS = base::ErrorCode(0x80559f07);
// The server's answer to the handshake doesn't accept what was asked for.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_UPGRADE = base::ErrorCode(0x80559f08);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_PROTOCOL = base::ErrorCode(0x80559f09);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_DISCONNECTED = base::ErrorCode(0x80559f0a);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_SEND_TIMEOUT = base::ErrorCode(0x80559f0b);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_TOO_MANY_HEADERS = base::ErrorCode(0x80559f0c);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_NO_SUCH_HEADER = base::ErrorCode(0x80559f0d);
