// The SSL library's result codes. Failures of the socket (net/libnet/net_error.h) and of the CA
// list file (system/kernel/error.h) pass through as they are.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "common_lib/frame/frame_error.h"

namespace ssl {

constexpr int32_t kNoSuchContext = base::ErrorCode(0x8095f001);
// A client certificate without its key; an issuer group or bit that the CA list doesn't have.
constexpr int32_t kNotFound = base::ErrorCode(0x8095f004);
constexpr int32_t kBadPem = base::ErrorCode(0x8095f005);
// No context can have that number; no connection has that id.
constexpr int32_t kBadId = base::ErrorCode(0x8095f006);
// Also an entry of the CA list file that isn't the one installed.
constexpr int32_t kInvalid = base::ErrorCode(0x8095f007);
using frame::kNoFreeContext;
// An entry of the CA list file is no certificate.
constexpr int32_t kBadCaEntry = base::ErrorCode(0x8095f009);

// The server's certificate is refused.
constexpr int32_t kBadCertificate = base::ErrorCode(0x8095f00a);
constexpr int32_t kWrongHostName = base::ErrorCode(0x8095f00b);
constexpr int32_t kUnknownIssuer = base::ErrorCode(0x8095f00c);
constexpr int32_t kExpired = base::ErrorCode(0x8095f00d);
constexpr int32_t kNotYetValid = base::ErrorCode(0x8095f00e);

// Also the end of the socket's time-out.
constexpr int32_t kWouldBlock = base::ErrorCode(0x8095f00f);
// The server has sent a fatal alert.
constexpr int32_t kAlert = base::ErrorCode(0x8095f010);

// The server has closed the connection in the handshake.
constexpr int32_t kPeerClosed = base::ErrorCode(0x8095170d);
constexpr int32_t kOutOfMemory = base::ErrorCode(0x809517d5);
// All else that the TLS kit refuses: what isn't TLS, an unreadable key or certificate, data without
// a finished handshake.
constexpr int32_t kKitFailure = base::ErrorCode(0x80951d00);
constexpr int32_t kNoFreeInstance = base::ErrorCode(0x80954209);

}  // namespace ssl
