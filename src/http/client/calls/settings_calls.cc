// The public calls that read and change settings.

#include <string_view>
#include <type_traits>

#include "http/client/calls/calls.h"
#include "http/client/http.h"

using namespace http;

namespace {

template <typename Value>
int32_t Set(int32_t id, Value Options::*setting, std::type_identity_t<Value> value,
            Stack stack = Stack::kToBeChecked) {
  return WithSettings(
      id, When::kIdle, [&](KroHttpSettings& settings) { settings.*setting = value; }, stack);
}

template <typename Value>
int32_t Set(int32_t id, Value TransportOptions::*setting, std::type_identity_t<Value> value) {
  return WithSettings(id, When::kIdle,
                      [&](KroHttpSettings& settings) { settings.transport.*setting = value; });
}

template <typename Value>
int32_t SetUnlessZero(int32_t id, Value TransportOptions::*setting, Value value) {
  return WithSettings(id, When::kIdle, [&](KroHttpSettings& settings) {
    if (value == 0) return kBadArgument;
    settings.transport.*setting = value;
    return 0;
  });
}

template <typename Value, typename Out>
int32_t Get(int32_t id, Value Options::*setting, Out* out) {
  if (out == nullptr) return kBadArgument;
  return WithSettings(id, When::kAtOnce,
                      [&](const KroHttpSettings& settings) { *out = settings.*setting; });
}

// Refuses a setting that the object with that id doesn't have. Returns kBadArgument, or the error
// if the id is wrong.
int32_t Refuse(int32_t id) {
  return WithSettings(id, When::kAtOnce, [](KroHttpSettings&) { return kBadArgument; });
}

}  // namespace

int32_t kroHttpSetResolveTimeOut(int32_t id, uint32_t timeout) {
  return SetUnlessZero(id, &TransportOptions::resolve_timeout, timeout);
}

int32_t kroHttpSetResolveRetry(int32_t id, int32_t retries) {
  if (retries < 0) return kBadArgument;
  return SetUnlessZero(id, &TransportOptions::resolve_retries, retries);
}

int32_t kroHttpSetConnectTimeOut(int32_t id, uint32_t timeout) {
  return SetUnlessZero(id, &TransportOptions::connect_timeout, timeout);
}

int32_t kroHttpSetSendTimeOut(int32_t id, uint32_t timeout) {
  return SetUnlessZero(id, &TransportOptions::send_timeout, timeout);
}

int32_t kroHttpSetRecvTimeOut(int32_t id, uint32_t timeout) {
  return SetUnlessZero(id, &TransportOptions::receive_timeout, timeout);
}

int32_t kroHttpSetExchangeTimeOut(int32_t id, uint32_t timeout) {
  return Set(id, &Options::exchange_timeout, timeout);
}

int32_t kroHttpSetHttpsOnly(int32_t id, int32_t enabled) {
  return Set(id, &Options::https_only, enabled != 0);
}

int32_t kroHttpSetProxy(int32_t id, int32_t mode, int32_t, const char* host, uint16_t port) {
  if (host == nullptr) return kBadArgument;
  return WithSettings(id, When::kIdle, [&](KroHttpSettings& settings) {
    settings.proxy.host = std::string_view(host).substr(0, kLongestHost);
    settings.proxy.port = port;
    settings.proxy.enabled = mode == 1;
    settings.proxy_from_system = false;
  });
}

int32_t kroHttpSetAutoRedirect(int32_t id, int32_t enabled) {
  return Set(id, &Options::auto_redirect, enabled != 0);
}

int32_t kroHttpGetAutoRedirect(int32_t id, int32_t* enabled) {
  return Get(id, &Options::auto_redirect, enabled);
}

int32_t kroHttpSetRedirectCacheEnabled(int32_t id, int32_t enabled) {
  return Set(id, &Options::redirect_cache, enabled != 0);
}

int32_t kroHttpSetRedirectCallback(int32_t id, KroHttpRedirectCallback callback, void* argument) {
  return Set(id, &Options::on_redirect, {callback, argument});
}

int32_t kroHttpSetAuthEnabled(int32_t id, int32_t enabled) {
  return Set(id, &Options::auth, enabled != 0);
}

int32_t kroHttpGetAuthEnabled(int32_t id, int32_t* enabled) {
  return Get(id, &Options::auth, enabled);
}

int32_t kroHttpSetAuthInfoCallback(int32_t id, KroHttpAuthInfoCallback callback, void* argument) {
  return Set(id, &Options::on_challenge, {callback, argument});
}

int32_t kroHttpSetCookieEnabled(int32_t id, int32_t enabled) {
  return Set(id, &Options::cookies, enabled != 0);
}

int32_t kroHttpGetCookieEnabled(int32_t id, int32_t* enabled) {
  return Get(id, &Options::cookies, enabled);
}

int32_t kroHttpSetCookieSendCallback(int32_t id, KroHttpCookieSendCallback callback,
                                     void* argument) {
  return Set(id, &Options::on_cookies_out, {callback, argument});
}

int32_t kroHttpSetCookieRecvCallback(int32_t id, KroHttpCookieRecvCallback callback,
                                     void* argument) {
  return Set(id, &Options::on_cookie_in, {callback, argument});
}

int32_t kroHttpSetNonblock(int32_t id, int32_t enabled) {
  return Set(id, &TransportOptions::non_blocking, enabled != 0);
}

int32_t kroHttpGetNonblock(int32_t id, int32_t* enabled) {
  if (enabled == nullptr) return kBadArgument;
  return WithSettings(id, When::kAtOnce, [&](const KroHttpSettings& settings) {
    *enabled = settings.transport.non_blocking;
  });
}

int32_t kroHttpSetChunkedTransferEnabled(int32_t id, int32_t enabled) {
  return Set(id, &Options::chunked, enabled != 0);
}

int32_t kroHttpSetHttp09Enabled(int32_t id, int32_t enabled) {
  return Set(id, &Options::accept_http_0_9, enabled == 1);
}

int32_t kroHttpSetAcceptEncodingGZIPEnabled(int32_t id, int32_t enabled) {
  return Set(id, &Options::accept_gzip, enabled != 0);
}

int32_t kroHttpGetAcceptEncodingGZIPEnabled(int32_t id, int32_t* enabled) {
  return Get(id, &Options::accept_gzip, enabled);
}

// Runs even on a nearly full stack.
int32_t kroHttpSetRecvBlockSize(int32_t id, int32_t size) {
  if (size < 1) return kBadArgument;
  return Set(id, &Options::receive_block_size, size, Stack::kUnchecked);
}

// Runs even on a nearly full stack.
int32_t kroHttpSetResponseHeaderMaxSize(int32_t id, int32_t size) {
  return Set(id, &Options::header_size_limit, size, Stack::kUnchecked);
}

int32_t kroHttpSetPriorityOption(int32_t id, int32_t priority) {
  return Set(id, &TransportOptions::priority, priority);
}

int32_t kroHttpSetPolicyOption(int32_t id, int32_t policy) {
  return Set(id, &TransportOptions::policy, policy);
}

int32_t kroHttpSetEpollId(int32_t id, int32_t epoll_id, void*) {
  return Set(id, &Options::epoll_id, epoll_id);
}

int32_t kroHttpGetEpollId(int32_t id, int32_t* epoll_id, void*) {
  return Get(id, &Options::epoll_id, epoll_id);
}

int32_t kroHttpSetIfMode(int32_t id, uint8_t mode) {
  return Set(id, &Options::interface_mode, mode);
}

int32_t kroHttpGetIfMode(int32_t id, uint8_t* mode) {
  return Get(id, &Options::interface_mode, mode);
}

int32_t kroHttpSetIcmOption(int32_t request, int32_t option) {
  if (frame::KindOf(request) != kRequest) return Refuse(request);
  return Set(request, &Options::icm_option, option);
}

int32_t kroHttpGetIcmOption(int32_t request, int32_t* option) {
  if (option == nullptr) return kBadArgument;
  if (frame::KindOf(request) != kRequest) return Refuse(request);
  return Get(request, &Options::icm_option, option);
}

int32_t kroHttpSetSocketCreationCallback(int32_t id, KroHttpSocketCreationCallback, void*) {
  return Refuse(id);
}
