// The steps that connect a request to its server: they begin with a request that is ready, and end
// with a socket on which its header can be sent.

#include <algorithm>

#include "http/client/engine/auth_steps.h"
#include "http/client/engine/cookie_steps.h"
#include "http/client/engine/engine_steps.h"
#include "http/client/engine/redirect_steps.h"
#include "http/http_error.h"
#include "http/transport/system_proxy.h"

namespace http {
namespace {

using enum RequestState;

constexpr int32_t kTunnelOpen = 200;

int32_t ChooseProxy(Request& request) {
  Proxy proxy(request.context.memory);
  const bool from_system = request.connection().settings.With([&](const KroHttpSettings& settings) {
    proxy = settings.proxy;
    return settings.proxy_from_system;
  });
  if (from_system) {
    SystemProxy system;
    if (const int32_t result = _kroHttpGetProxyInfoFromSystem(system); result < 0) return result;
    proxy.enabled = system.enabled;
    proxy.host = system.host;
    proxy.port = system.port;
  }
  if (proxy != request.proxy) ForgetProxyCredentials(request);
  request.proxy = proxy;
  return 0;
}

int32_t AddHeaderLines(Request& request) {
  if (request.proxy.enabled) {
    if (const int32_t result = _kroHttpSetProxyAuthInfo(request); result < 0) return result;
  }
  if (const int32_t result = _kroHttpSetAuthInfo(request); result < 0) return result;
  _kroHttpAddCookieHeader(request);
  return 0;
}

// Returns whether the connection's old socket can serve the request. It can't if it goes through
// another proxy, if the request wants more checks of the server than were made, or if the server
// has closed the socket.
bool CanUseKeptSocket(const Request& request) {
  const Connection& connection = request.connection();
  const uint32_t unchecked = request.settings.tls_options & ~connection.socket_tls_options;
  return connection.socket_proxy == request.proxy && (!connection.tls || unchecked == 0) &&
         connection.transport.IsAlive();
}

int32_t BeginTls(Request& request) {
  Connection& connection = request.connection();
  const TlsOptions options = connection.settings.With([&](const KroHttpSettings& settings) {
    return TlsOptions{.context = request.context.ssl_context,
                      .server_name = connection.host.c_str(),
                      .option_bits = request.settings.tls_options,
                      .verify = settings.on_verify.function,
                      .verify_argument = settings.on_verify.argument,
                      .version = settings.tls_version};
  });
  connection.socket_tls_options = options.option_bits;
  GoTo(request, kHandshaking);
  return std::min(request.transport().PrepareTls(options), kGoOn);
}

int32_t BeginTunnel(Request& request) {
  ThrowIfNoMemory(
      _kroHttpBuildReqHeader(request.ProxyHead(), request.settings.headers, request.upload.header));
  return GoTo(request, kRequestingTunnel);
}

int32_t AnswerRefusal(Request& request) {
  request.transport().SetTlsError({.error = kTlsProxyRefused});
  if (request.response.status != kProxyUnauthorized ||
      _kroHttpNeedRetryTransWithAuthInfo(request) != 1) {
    return kTunnelRefused;
  }
  // Closes the socket. A later attempt would otherwise treat it as an open tunnel to the server.
  request.GiveLeaseBack(false);
  return Repeat(request);
}

}  // namespace

int32_t BeginAttempt(Request& request) {
  if (const int32_t result = _kroHttpReferRedirectCache(request); result < 0) return result;
  // Every attempt begins here, even one that follows a redirect.
  if (request.settings.https_only && !request.connection().tls) return kUnknownScheme;
  if (const int32_t result = request.TakeLease(); result < 0) return result;
  if (const int32_t result = ChooseProxy(request); result < 0) return result;
  if (const int32_t result = AddHeaderLines(request); result < 0) return result;
  if (!CanUseKeptSocket(request)) return OpenNewSocket(request);
  if (const int32_t result = request.ConfigureTransport(); result < 0) return result;
  request.socket_in_doubt = true;
  return BeginHeader(request);
}

int32_t OpenNewSocket(Request& request) {
  request.socket_in_doubt = false;
  request.transport().Close();
  request.connection().socket_proxy = request.proxy;
  if (const int32_t result = request.ConfigureTransport(); result < 0) return result;
  return GoTo(request, kResolving);
}

int32_t Resolve(Request& request) {
  const Connection& server = request.connection();
  const Proxy& proxy = request.proxy;
  const int32_t result = request.transport().Resolve(
      (proxy.enabled ? proxy.host : server.host).c_str(), proxy.enabled ? proxy.port : server.port,
      request.context.net_pool);
  return result < 0 ? result : GoTo(request, kConnecting);
}

int32_t Connect(Request& request) {
  if (const int32_t result = request.transport().Connect(); result < 0) return result;
  if (!request.connection().tls) return BeginHeader(request);
  return request.proxy.enabled ? BeginTunnel(request) : BeginTls(request);
}

int32_t RequestTunnel(Request& request) {
  const int32_t result = SendRest(request, request.upload.header, true);
  return result < 0 ? result : GoTo(request, kAwaitingTunnel);
}

int32_t AwaitTunnel(Request& request) {
  const int32_t result = ReceiveHeader(request, request.ProxyHead());
  if (result < 0) return result == kWouldBlock ? result : kBadResponse;
  if (request.response.interim()) return kGoOn;
  if (request.response.status != kTunnelOpen) return AnswerRefusal(request);
  request.response = {};
  return BeginTls(request);
}

int32_t Handshake(Request& request) {
  const int32_t result = request.transport().Handshake();
  if (result >= 0) return BeginHeader(request);
  if (result == kWouldBlock || !request.transport().GoToNextServer()) return result;
  return GoTo(request, kConnecting);
}

}  // namespace http
