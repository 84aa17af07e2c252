// The SSL library's result codes. Failures of the socket (net/libnet/net_error.h) and of the CA
// list file (system/kernel/error.h) pass through as they are.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "common_lib/frame/frame_error.h"

namespace ssl {

// No context has that number now.
constexpr int32_t kNoSuchContext = base::ErrorCode(0x8095f001);
// The context has a client certificate but no key for it, or the CA list has no such issuer group
// or bit.
constexpr int32_t kNotFound = base::ErrorCode(0x8095f004);
constexpr int32_t kBadPem = base::ErrorCode(0x8095f005);
// No context can ever have that number, or no connection has that id.
constexpr int32_t kBadId = base::ErrorCode(0x8095f006);
// An argument is wrong, or an entry of the CA list file doesn't have the digest that this program
// was built with.
constexpr int32_t kInvalid = base::ErrorCode(0x8095f007);
using frame::kNoFreeContext;
// An entry of the CA list file isn't a certificate.
constexpr int32_t kBadCaEntry = base::ErrorCode(0x8095f009);

// The server's certificate is refused for a reason that has no code of its own.
constexpr int32_t kBadCertificate = base::ErrorCode(0x8095f00a);
// The server's certificate is for another host.
constexpr int32_t kWrongHostName = base::ErrorCode(0x8095f00b);
// The server's certificate leads to no trusted authority.
constexpr int32_t kUnknownIssuer = base::ErrorCode(0x8095f00c);
// A certificate of the server has expired, by the device's clock.
constexpr int32_t kExpired = base::ErrorCode(0x8095f00d);
// A certificate of the server is not valid yet, by the device's clock.
constexpr int32_t kNotYetValid = base::ErrorCode(0x8095f00e);

// The socket can't send or receive now, or its time-out has passed.
constexpr int32_t kWouldBlock = base::ErrorCode(0x8095f00f);
// The server has sent a fatal alert.
constexpr int32_t kAlert = base::ErrorCode(0x8095f010);

// The server has closed the connection during the handshake.
constexpr int32_t kPeerClosed = base::ErrorCode(0x8095170d);
constexpr int32_t kOutOfMemory = base::ErrorCode(0x809517d5);
// Something else went wrong in TLS: the server doesn't speak it, a key or a certificate can't be
// read, or data was sent or received without a finished handshake.
constexpr int32_t kKitFailure = base::ErrorCode(0x80951d00);
// There are as many TLS kits as there can be.
constexpr int32_t kNoFreeInstance = base::ErrorCode(0x80954209);

}  // namespace ssl
