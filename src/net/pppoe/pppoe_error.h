// The PPPoE client's result codes.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace net {

constexpr int32_t kPppoeAlreadyStarted = base::ErrorCode(0x80411401);
// The socket layer is not started.
constexpr int32_t kPppoeNoSocket = base::ErrorCode(0x80411402);
// Also if the system has no PPP.
constexpr int32_t kPppoeNoInterface = base::ErrorCode(0x80411403);
constexpr int32_t kPppoeNotStarted = base::ErrorCode(0x80411406);
// The link's state can't be read, or it has ended and doesn't say why.
constexpr int32_t kPppoeLinkFailed = base::ErrorCode(0x80411407);
constexpr int32_t kPppoeNoCarrier = base::ErrorCode(0x80411416);

// How far the search for an access concentrator came.
constexpr int32_t kPppoeNoOffer = base::ErrorCode(0x8041140a);
constexpr int32_t kPppoeNoSession = base::ErrorCode(0x8041140b);

// The error tags of an access concentrator (RFC 2516).
constexpr int32_t kPppoeServiceNameError = base::ErrorCode(0x8041140f);
constexpr int32_t kPppoeSystemError = base::ErrorCode(0x80411410);
constexpr int32_t kPppoeGenericError = base::ErrorCode(0x80411411);

// Why a session has ended.
constexpr int32_t kPppoeLoginRefused = base::ErrorCode(0x80411412);
constexpr int32_t kPppoeLinkLost = base::ErrorCode(0x80411413);
constexpr int32_t kPppoeNoAgreement = base::ErrorCode(0x80411414);

}  // namespace net
