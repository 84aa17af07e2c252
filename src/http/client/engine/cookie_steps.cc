#include "http/client/engine/cookie_steps.h"

#include <new>
#include <utility>

#include "http/cookie/set_cookie.h"
#include "http/header/response_header.h"
#include "http/uri/uri_parts.h"

namespace http {
namespace {

bool MaySend(const Request& request, const std::pmr::string& cookies) {
  const auto [ask, argument] = request.settings.on_cookies_out;
  return ask == nullptr || ask(request.id, request.Url().c_str(), cookies.c_str(), argument) >= 0;
}

bool MayStore(const Request& request, std::string_view value) {
  const auto [ask, argument] = request.settings.on_cookie_in;
  return ask == nullptr || ask(request.id, request.Url().c_str(), value.data(),
                               static_cast<uint32_t>(value.size()), argument) == 0;
}

}  // namespace

void _kroHttpAddCookieHeader(Request& request) try {
  if (!request.settings.cookies) return;
  const Connection& server = request.connection();
  std::pmr::string cookies(request.context.memory);
  if (request.context.cookies.CreateHeader(server.tls, server.host, PathAlone(request.path),
                                           cookies) &&
      MaySend(request, cookies)) {
    request.cookies_from_jar =
        request.settings.headers.Add("Cookie", cookies, KRO_HTTP_HEADER_OVERWRITE) == 0;
  }
} catch (const std::bad_alloc&) {
  // The request is sent without cookies.
}

void StoreCookies(Request& request) try {
  if (!request.settings.cookies) return;
  CookieJar& jar = request.context.cookies;
  std::string_view rest = request.response_header.text();
  while (const auto value = TakeField(rest, "Set-Cookie")) {
    const CookieLimits limits = jar.limits();
    if (limits.per_domain == 0) break;
    std::pmr::string domain(request.context.memory);
    const auto cookie =
        parseCookie(*value, request.connection().host, PathAlone(request.path), domain);
    if (cookie && limits.Admit(*cookie) && MayStore(request, *value)) jar.Insert(*cookie);
  }
} catch (const std::bad_alloc&) {
  // The rest of the response's cookies are lost, but the response itself is good.
}

void RemoveCookieHeader(Request& request) {
  if (std::exchange(request.cookies_from_jar, false)) request.settings.headers.Remove("Cookie");
}

}  // namespace http
