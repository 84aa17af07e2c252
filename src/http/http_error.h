// The HTTP library's result codes. Calls also return failures of the socket layer
// (net/libnet/net_error.h) and of the SSL library (ssl/ssl_error.h), unchanged. The codes that
// begin with kResolver mean that a host name couldn't be looked up.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace http {

// The context that the id belongs to has ended, or never existed.
constexpr int32_t kNotInitialized = base::ErrorCode(0x80431001);
// Another request is using the connection, or something can't be changed because the request has
// already begun.
constexpr int32_t kBusy = base::ErrorCode(0x80431021);
// The context's memory is used up, or the caller's buffer is too small for a URL.
constexpr int32_t kNoMemory = base::ErrorCode(0x80431022);
constexpr int32_t kNotFound = base::ErrorCode(0x80431025);
// The URL is neither "http" nor "https", or it is "http" where only TLS is allowed
// (kroHttpSetHttpsOnly).
constexpr int32_t kUnknownScheme = base::ErrorCode(0x80431061);
// The response is malformed, or the server has closed the connection before its end.
constexpr int32_t kBadResponse = base::ErrorCode(0x80431064);
constexpr int32_t kNoResponseYet = base::ErrorCode(0x80431065);
// The request has had its response, and can't be sent again.
constexpr int32_t kAlreadySent = base::ErrorCode(0x80431066);
constexpr int32_t kTimedOut = base::ErrorCode(0x80431068);
constexpr int32_t kUnknownAuthType = base::ErrorCode(0x80431069);
constexpr int32_t kBadVersion = base::ErrorCode(0x8043106a);
constexpr int32_t kBadMethod = base::ErrorCode(0x8043106b);
// The response to a HEAD request has no body to read.
constexpr int32_t kReadOfHead = base::ErrorCode(0x8043106f);
constexpr int32_t kNotConnected = base::ErrorCode(0x80431070);
constexpr int32_t kResponseHeaderTooLong = base::ErrorCode(0x80431073);
// The proxy has refused to pass a TLS connection on to the server.
constexpr int32_t kTunnelRefused = base::ErrorCode(0x80431075);
// The calling thread has less than 16,336 bytes of stack left.
constexpr int32_t kStackTooSmall = base::ErrorCode(0x80431076);
constexpr int32_t kAborted = base::ErrorCode(0x80431080);
constexpr int32_t kInternalError = base::ErrorCode(0x80431081);
// A non-blocking call isn't finished yet and has to be repeated. The request has not failed.
constexpr int32_t kWouldBlock = base::ErrorCode(0x80431082);
// The proxy could not be reached, or did not connect to the server; kroHttpGetLastErrno gives the
// reason.
constexpr int32_t kProxyFailed = base::ErrorCode(0x80431084);
constexpr int32_t kBadId = base::ErrorCode(0x80431100);
constexpr int32_t kBufferTooSmall = base::ErrorCode(0x80431104);
constexpr int32_t kBadArgument = base::ErrorCode(0x804311fe);

// The response's header has no line of that name.
constexpr int32_t kNoSuchField = base::ErrorCode(0x80432025);
// The response does not begin with a status line such as "HTTP/1.1 200 OK".
constexpr int32_t kBadStatusLine = base::ErrorCode(0x80432060);
// A null pointer was given to kroHttpParseStatusLine or kroHttpParseResponseHeader.
constexpr int32_t kBadParserArgument = base::ErrorCode(0x804321fe);

constexpr int32_t kBadUri = base::ErrorCode(0x80433060);

// What kroHttpsGetSslError gives when the proxy has refused to pass a TLS connection on. No call
// returns it.
constexpr int32_t kTlsProxyRefused = base::ErrorCode(0x80435064);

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
