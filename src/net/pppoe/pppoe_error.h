// The PPPoE client's result codes.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace net {

constexpr int32_t kPppoeAlreadyStarted = base::ErrorCode(0x80411401);
// The socket layer is not started.
constexpr int32_t kPppoeNoSocket = base::ErrorCode(0x80411402);
// The PPPoE interface can't be created, perhaps because the system has no PPP.
constexpr int32_t kPppoeNoInterface = base::ErrorCode(0x80411403);
constexpr int32_t kPppoeNotStarted = base::ErrorCode(0x80411406);
// The link's state can't be read, or the link has ended without saying why.
constexpr int32_t kPppoeLinkFailed = base::ErrorCode(0x80411407);
constexpr int32_t kPppoeNoCarrier = base::ErrorCode(0x80411416);

// No access concentrator has answered.
constexpr int32_t kPppoeNoOffer = base::ErrorCode(0x8041140a);
// An access concentrator has answered, but opened no session.
constexpr int32_t kPppoeNoSession = base::ErrorCode(0x8041140b);

// The access concentrator has sent the error tag Service-Name-Error (RFC 2516).
constexpr int32_t kPppoeServiceNameError = base::ErrorCode(0x8041140f);
// The access concentrator has sent the error tag AC-System-Error (RFC 2516).
constexpr int32_t kPppoeSystemError = base::ErrorCode(0x80411410);
// The access concentrator has sent the error tag Generic-Error (RFC 2516).
constexpr int32_t kPppoeGenericError = base::ErrorCode(0x80411411);

// The session has ended because user name or password are wrong.
constexpr int32_t kPppoeLoginRefused = base::ErrorCode(0x80411412);
// The session has ended because the peer has hung up or doesn't answer any more.
constexpr int32_t kPppoeLinkLost = base::ErrorCode(0x80411413);
// The session has ended because the two sides couldn't agree on its options.
constexpr int32_t kPppoeNoAgreement = base::ErrorCode(0x80411414);

}  // namespace net
