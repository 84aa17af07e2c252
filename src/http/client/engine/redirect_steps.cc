#include "http/client/engine/redirect_steps.h"

#include <utility>

#include "base/text.h"
#include "http/http_error.h"

namespace http {
namespace {

constexpr int32_t kMostRedirects = 6;

// Asks the caller's function, if there is one, whether the request may go to `location`. Returns 1
// if it may, perhaps with another `method`, and 0 if not.
int32_t AskCaller(const Request& request, int32_t status, const std::pmr::string& location,
                  KroHttpMethods& method) {
  const auto [ask, argument] = request.settings.on_redirect;
  if (ask == nullptr) return 1;
  int32_t number = method;
  if (ask(request.id, status, &number, location.c_str(), argument) < 0) return 0;
  const auto chosen = static_cast<KroHttpMethods>(number);
  if (chosen != method && (MethodName(chosen).empty() || chosen == KRO_HTTP_METHOD_CONNECT)) {
    return kBadMethod;
  }
  method = chosen;
  return 1;
}

// Finds where `location` leads. `redirect.method` is the method that the caller has agreed to, and
// becomes the one that the new server gets.
int32_t Resolve(const Request& request, int32_t status, std::string_view location,
                Request::Redirect& redirect) {
  const RequestHead from = request.Head();
  if (const int32_t result = ResolveLocation(from, location, redirect.target); result < 0)
    return result;
  redirect.method = MethodAtTarget(status, redirect.method, from, redirect.target);
  return 0;
}

void prepareRedirect(Request& request, const Request::Redirect& redirect) {
  const RedirectTarget& target = redirect.target;
  if (!target.same_origin) {
    // Credentials and cookies for the old server are not for the new one, whoever has added them.
    for (const char* secret : {"Authorization", "Proxy-Authorization", "Cookie"}) {
      request.settings.headers.Remove(secret);
    }
  }
  request.server_login = {};
  request.proxy_login = {};
  request.method = redirect.method;
  request.SetTarget(target.path, target.query, target.fragment);
  if (!target.same_connection) request.MoveTo({target.tls, target.host, target.port});
}

}  // namespace

int32_t _kroHttpReferRedirectCache(Request& request) {
  RedirectCache& cache = request.context.redirects;
  const Options& options = request.settings;
  if (!options.auto_redirect || !options.redirect_cache || cache.empty()) return 0;
  std::pmr::string url = request.Url();
  std::pmr::string next(request.context.memory);
  KroHttpMethods method = request.method;
  const int32_t redirects_before = request.redirects;
  while (request.redirects < kMostRedirects && cache.Find(url, method, next)) {
    const int32_t allowed = AskCaller(request, kMovedPermanently, next, method);
    if (allowed < 0) return allowed;
    if (allowed == 0) break;
    url.swap(next);
    request.redirects++;
  }
  if (request.redirects == redirects_before) return 0;
  Request::Redirect redirect{RedirectTarget(request.context.memory), method};
  const int32_t result = Resolve(request, kMovedPermanently, url, redirect);
  if (result == 0 && request.CanRepeatAs(redirect.method)) prepareRedirect(request, redirect);
  return result;
}

int32_t _kroHttpNeedRetryTransWithRedirectConn(Request& request) {
  const int32_t status = request.response.status;
  if (!IsRedirect(status) || !request.settings.auto_redirect ||
      request.redirects >= kMostRedirects) {
    return 0;
  }
  const std::pmr::string location(base::TrimWhiteSpace(request.response.location),
                                  request.context.memory);
  if (!IsLocation(location)) return kBadResponse;
  // The request keeps its own method for now, because the caller may still get this response.
  Request::Redirect redirect{RedirectTarget(request.context.memory),
                             MethodAfter(status, request.method)};
  const int32_t allowed = AskCaller(request, status, location, redirect.method);
  if (allowed <= 0) return allowed;
  if (const int32_t result = Resolve(request, status, location, redirect); result < 0)
    return result;
  if (!request.CanRepeatAs(redirect.method)) return 0;
  request.pending_redirect.emplace(std::move(redirect));
  return 1;
}

int32_t _kroHttpPrepareRedirect(Request& request) {
  HeaderList& headers = request.settings.headers;
  headers.RemoveFirst("Proxy-Authorization");
  headers.RemoveFirst("Cookie");
  if (request.settings.auth) headers.RemoveFirst("Authorization");
  const std::pmr::string source = request.Url();
  prepareRedirect(request, *request.pending_redirect);
  request.pending_redirect.reset();
  request.redirects++;
  if (request.response.status == kMovedPermanently && request.settings.redirect_cache) {
    request.context.redirects.Add(source, request.method, request.Url());
  }
  return 1;
}

}  // namespace http
