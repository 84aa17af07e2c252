// Result codes of the token client, the account client and the ticket parser. They also return the
// codes of yn/ynext/yn_error.h, of the HTTP library, of the settings and of the clock.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "yn/ynext/yn_error.h"

// device.conf doesn't name the server, or the name is too long for its buffer.
constexpr int32_t KRO_YN_AUTH_ERROR_NO_HOST = base::ErrorCode(0x80559b00);
// An answer is cut short, or lacks something that it must have.
constexpr int32_t KRO_YN_AUTH_ERROR_BAD_ANSWER = base::ErrorCode(0x80559b01);
constexpr int32_t KRO_YN_AUTH_ERROR_ABORTED = base::ErrorCode(0x80559b02);
constexpr int32_t KRO_YN_AUTH_ERROR_EMPTY_LOCATION = base::ErrorCode(0x80559b09);
constexpr int32_t KRO_YN_AUTH_ERROR_OTHER_ENVIRONMENT = base::ErrorCode(0x80559b0c);
constexpr int32_t KRO_YN_AUTH_ERROR_SERVICE_END = base::ErrorCode(0x80559b0d);
constexpr int32_t KRO_YN_AUTH_ERROR_SERVICE_DOWN = base::ErrorCode(0x80559b0e);
constexpr int32_t KRO_YN_AUTH_ERROR_NO_WORK_MEMORY = base::ErrorCode(0x80559d02);

// ---- Refusals by the authorisation server

// The server's own error code is added to this one.
constexpr int32_t KRO_YN_AUTH_SERVER_ERROR_CODE = base::ErrorCode(0x82e00000);
// The HTTP status is added to this one.
constexpr int32_t KRO_YN_AUTH_SERVER_ERROR_STATUS = base::ErrorCode(0x82e10000);

// ---- Refusals by the ticket server

// The reason that the server gives is added to this one.
constexpr int32_t KRO_YN_AUTH_ERROR_TICKET_REFUSED = base::ErrorCode(0x80550400);
constexpr int32_t KRO_YN_AUTH_ERROR_TICKET_REFUSED_UNKNOWN = base::ErrorCode(0x80550480);

// ---- The ticket parser

constexpr int32_t KRO_YN_TICKET_ERROR_MALFORMED = KRO_YN_UTIL_ERROR_PARSER_FAILED;
constexpr int32_t KRO_YN_TICKET_ERROR_VERSION = base::ErrorCode(0x8055a501);
constexpr int32_t KRO_YN_TICKET_ERROR_NO_SUCH_PARAM = base::ErrorCode(0x8055a502);
constexpr int32_t KRO_YN_TICKET_ERROR_NO_SUCH_ENTITLEMENT = base::ErrorCode(0x8055a503);
