// The WebSocket client's result codes. Those of the socket layer, the SSL library and the HTTP
// header parser pass through as they are.
#pragma once

#include <cstdint>

#include "base/result.h"

// Also a handle that names no connection, and a line end in a text of the request.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_INVALID_ARGUMENT = base::ErrorCode(0x80559f03);
// Also a request or a message that is too large for its buffer.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY = base::ErrorCode(0x80559f04);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_INVALID_STATE = base::ErrorCode(0x80559f05);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_ABORTED = base::ErrorCode(0x80559f06);
// The answer to the handshake: its status isn't 101; it is no upgrade to what was asked for.
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_STATUS = base::ErrorCode(0x80559f07);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_UPGRADE = base::ErrorCode(0x80559f08);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_PROTOCOL = base::ErrorCode(0x80559f09);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_DISCONNECTED = base::ErrorCode(0x80559f0a);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_SEND_TIMEOUT = base::ErrorCode(0x80559f0b);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_TOO_MANY_HEADERS = base::ErrorCode(0x80559f0c);
constexpr int32_t KRO_YN_WEBSOCKET_ERROR_NO_SUCH_HEADER = base::ErrorCode(0x80559f0d);
