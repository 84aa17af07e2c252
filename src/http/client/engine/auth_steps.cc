#include "http/client/engine/auth_steps.h"

#include <string.h>

#include <utility>

#include "base/bytes.h"
#include "base/text.h"
#include "http/http_error.h"
#include "http/uri/uri_parts.h"

namespace http {
namespace {

// A request answers at most six challenges, stale ones included.
constexpr int32_t kMostRetries = 6;

enum Party { kServer, kProxy };

// The credentials of a request for one party: its server or its proxy.
class Side {
 public:
  Side(Request& request, Party party)
      : request_(request),
        proxy_(party == kProxy),
        login_(proxy_ ? request.proxy_login : request.server_login),
        cache_(request.context.credentials),
        value_(request.context.memory) {}

  // Adds the credentials that the party has accepted before, if there are any.
  int32_t AddKnownCredentials() {
    // The request already answers the last challenge. Older credentials, perhaps for a wider
    // folder, must not replace that answer.
    if (login_.answering) return 0;
    const AuthCache::Hold entry = cache_.GetPreemptive(Place(), proxy_);
    const int32_t result = entry ? AddHeader(entry.CreateValue(Head(), value_)) : 0;
    return result < 0 ? result : 0;
  }

  // Called for each response that isn't a challenge of this party. If credentials were sent to the
  // party, it has accepted them.
  void Passed() {
    login_.entry.Qualify();
    login_.answering = false;
  }

  // Answers a challenge of this party. Returns 1 if the request's header lines now have credentials
  // for it, and 0 if there are none.
  int32_t Answer(const Challenge& challenge) {
    if (challenge.stale) {
      login_.entry.Qualify();
    } else {
      login_.entry.Discard();
    }
    if (!MayRetry()) return 0;
    const int32_t result = AddHeader(CreateValue(challenge));
    if (result == 1) {
      login_.answering = true;
      request_.auth_retries++;
    }
    return result;
  }

 private:
  // The place that the credentials are for. After a redirect that is the new place.
  AuthPlace Place() const {
    if (proxy_) return {"http", request_.proxy.host, request_.proxy.port, {}};
    const Connection& server = request_.connection();
    const std::string_view path = PathAlone(request_.path);
    return {server.tls ? "https" : "http", server.host, server.port, path.empty() ? "/" : path};
  }

  RequestHead Head() const { return proxy_ ? request_.ProxyHead() : request_.Head(); }

  bool MayRetry() const {
    return (proxy_ || request_.settings.auth) && request_.auth_retries < kMostRetries &&
           request_.CanRepeatAs(request_.method);
  }

  bool HasUrlCredentials() const {
    const Connection& first = request_.origin();
    const Connection& now = request_.connection();
    return !proxy_ && !request_.settings.username.empty() && !request_.settings.password.empty() &&
           now.tls == first.tls && now.port == first.port &&
           base::EqualIgnoringCase(now.host, first.host);
  }

  int32_t CreateValue(const Challenge& challenge) {
    if (HasUrlCredentials()) {
      if (std::exchange(request_.url_credentials_tried, true)) return kNotFound;
      return TryNew(challenge, {request_.settings.username, request_.settings.password}, {}, false);
    }
    if (request_.settings.on_challenge.function == nullptr) return kNotFound;
    login_.entry = cache_.GetPrompted(Place(), challenge);
    return login_.entry ? login_.entry.CreateValue(Head(), value_) : AskCaller(challenge);
  }

  int32_t AskCaller(const Challenge& challenge) {
    struct Buffer {
      ~Buffer() { explicit_bzero(text, sizeof text); }
      std::string_view view() const { return base::FieldText({text, sizeof text - 1}); }
      char text[KRO_HTTP_CREDENTIAL_SIZE] = {};
    } username, password;
    const std::pmr::string realm(challenge.realm.value_or(""), request_.context.memory);
    uint8_t* body = nullptr;
    uint32_t body_size = 0;
    int32_t save = 0;
    const auto [ask, argument] = request_.settings.on_challenge;
    if (ask(request_.id, challenge.type, realm.c_str(), username.text, password.text, 0, &body,
            &body_size, &save, argument) < 0) {
      return kNotFound;
    }
    return TryNew(challenge, {username.view(), password.view()},
                  body != nullptr ? base::AsText({body, body_size}) : "", save != 0);
  }

  int32_t TryNew(const Challenge& challenge, const Credentials& credentials,
                 std::string_view entity_body, bool save) {
    const int32_t result = createAuthValue(challenge, credentials, Head(), entity_body, value_);
    if (result == 0) login_.entry = cache_.Add(Place(), challenge, credentials, save);
    return result;
  }

  // Adds the header line with `value_`. `result_of_value` is the result of the call that wrote the
  // value. Returns 1 if the line was added, and 0 if there is no value for it, which doesn't make
  // the request fail.
  int32_t AddHeader(int32_t result_of_value) {
    if (result_of_value < 0) return result_of_value == kNoMemory ? kNoMemory : 0;
    const int32_t result = request_.settings.headers.Add(
        proxy_ ? "Proxy-Authorization" : "Authorization", value_, KRO_HTTP_HEADER_OVERWRITE);
    return result < 0 ? result : 1;
  }

  Request& request_;
  const bool proxy_;
  Request::Login& login_;
  AuthCache& cache_;
  std::pmr::string value_;
};

}  // namespace

int32_t _kroHttpSetProxyAuthInfo(Request& request) {
  return Side(request, kProxy).AddKnownCredentials();
}

int32_t _kroHttpSetAuthInfo(Request& request) {
  return Side(request, kServer).AddKnownCredentials();
}

void ForgetProxyCredentials(Request& request) {
  // If no challenge was answered, the line can only be the caller's own. The lines that the library
  // adds unasked are gone by now: they are removed before a redirect is followed.
  if (request.auth_retries == 0) return;
  request.settings.headers.Remove("Proxy-Authorization");
  request.proxy_login = {};
}

int32_t _kroHttpNeedRetryTransWithAuthInfo(Request& request) {
  const int32_t status = request.response.status;
  // A server could send a 407 too, to get the proxy's password. A 407 therefore counts only if it
  // comes from the proxy.
  const bool of_proxy =
      status == kProxyUnauthorized &&
      (request.state == RequestState::kAwaitingTunnel || IsForProxy(request.Head()));
  if (!of_proxy) Side(request, kProxy).Passed();
  if (!of_proxy && status != kUnauthorized) {
    Side(request, kServer).Passed();
    return 0;
  }

  Challenge challenge;
  const int32_t result = _kroHttpParseAuth(challenge, request.response_header.text(), status);
  if (result == 0) return Side(request, of_proxy ? kProxy : kServer).Answer(challenge);
  // Without a challenge that it can answer, the client leaves the response to the caller.
  if (result != kUnknownAuthType) {
    request.server_login.entry.Discard();
    request.proxy_login.entry.Discard();
  }
  return 0;
}

}  // namespace http
