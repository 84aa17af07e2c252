// The HTTP library's result codes. Those of the socket layer and the SSL library pass through.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace http {

// The number is a context's, but no context has it now.
constexpr int32_t kNotInitialized = base::ErrorCode(0x80431001);
// Another request has the connection; a request has begun and can't be changed so any more.
constexpr int32_t kBusy = base::ErrorCode(0x80431021);
// Also for a caller's buffer that a URL does not fit in.
constexpr int32_t kNoMemory = base::ErrorCode(0x80431022);
constexpr int32_t kNotFound = base::ErrorCode(0x80431025);
constexpr int32_t kUnknownScheme = base::ErrorCode(0x80431061);
// Malformed, or cut short.
constexpr int32_t kBadResponse = base::ErrorCode(0x80431064);
constexpr int32_t kNoResponseYet = base::ErrorCode(0x80431065);
constexpr int32_t kAlreadySent = base::ErrorCode(0x80431066);
constexpr int32_t kTimedOut = base::ErrorCode(0x80431068);
constexpr int32_t kUnknownAuthType = base::ErrorCode(0x80431069);
constexpr int32_t kBadVersion = base::ErrorCode(0x8043106a);
constexpr int32_t kBadMethod = base::ErrorCode(0x8043106b);
constexpr int32_t kReadOfHead = base::ErrorCode(0x8043106f);
constexpr int32_t kNotConnected = base::ErrorCode(0x80431070);
constexpr int32_t kResponseHeaderTooLong = base::ErrorCode(0x80431073);
constexpr int32_t kTunnelRefused = base::ErrorCode(0x80431075);
constexpr int32_t kStackTooSmall = base::ErrorCode(0x80431076);
constexpr int32_t kAborted = base::ErrorCode(0x80431080);
constexpr int32_t kInternalError = base::ErrorCode(0x80431081);
// In non-blocking mode: call again. No failure of the request.
constexpr int32_t kWouldBlock = base::ErrorCode(0x80431082);
// The way through the proxy could not be opened; the request's last error says why.
constexpr int32_t kProxyFailed = base::ErrorCode(0x80431084);
constexpr int32_t kBadId = base::ErrorCode(0x80431100);
constexpr int32_t kBufferTooSmall = base::ErrorCode(0x80431104);
constexpr int32_t kBadArgument = base::ErrorCode(0x804311fe);

// Of the parsers of response headers.
constexpr int32_t kNoSuchField = base::ErrorCode(0x80432025);
constexpr int32_t kBadStatusLine = base::ErrorCode(0x80432060);
constexpr int32_t kBadParserArgument = base::ErrorCode(0x804321fe);

constexpr int32_t kBadUri = base::ErrorCode(0x80433060);

// Never returned: a connection's TLS error when the proxy has refused the tunnel.
constexpr int32_t kTlsProxyRefused = base::ErrorCode(0x80435064);

// Of the lookup of a host name.
constexpr int32_t kResolverBadAnswer = base::ErrorCode(0x80436001);
constexpr int32_t kResolverNoServer = base::ErrorCode(0x80436002);
constexpr int32_t kResolverTimedOut = base::ErrorCode(0x80436003);
constexpr int32_t kResolverNotSupported = base::ErrorCode(0x80436004);
constexpr int32_t kResolverFormatError = base::ErrorCode(0x80436005);
constexpr int32_t kResolverServerFailure = base::ErrorCode(0x80436006);
constexpr int32_t kResolverNoSuchName = base::ErrorCode(0x80436007);
constexpr int32_t kResolverNotImplemented = base::ErrorCode(0x80436008);
constexpr int32_t kResolverRefused = base::ErrorCode(0x80436009);
constexpr int32_t kResolverNoRecord = base::ErrorCode(0x8043600a);

}  // namespace http
