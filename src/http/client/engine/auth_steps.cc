#include "http/client/engine/auth_steps.h"

#include <string.h>

#include <utility>

#include "base/bytes.h"
#include "base/text.h"
#include "http/http_error.h"
#include "http/uri/uri_parts.h"

namespace http {
namespace {

// Every answer counts, to a stale challenge too, and nothing begins the count anew.
constexpr int32_t kMostRetries = 6;

enum Party { kServer, kProxy };

// A request's dealings with its server, or with its proxy.
class Side {
 public:
  Side(Request& request, Party party)
      : request_(request),
        proxy_(party == kProxy),
        login_(proxy_ ? request.proxy_login : request.server_login),
        cache_(request.context.credentials),
        value_(request.context.memory) {}

  int32_t AddKnownCredentials() {
    // An entry for a wider folder must not take the place of what was just asked for.
    if (login_.answering) return 0;
    const AuthCache::Hold entry = cache_.GetPreemptive(Place(), proxy_);
    const int32_t result = entry ? AddHeader(entry.CreateValue(Head(), value_)) : 0;
    return result < 0 ? result : 0;
  }

  // The response is no challenge of this side.
  void Passed() {
    login_.entry.Qualify();
    login_.answering = false;
  }

  // 1 when the header lines answer `challenge`, 0 when nothing does.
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
  // By what is asked for now, wherever the request began.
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

  // 1 when the value was made and added. That there is none is no failure of the request.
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
  // Else the line, if there is one, is the caller's: a redirect leaves none of ours.
  if (request.auth_retries == 0) return;
  request.settings.headers.Remove("Proxy-Authorization");
  request.proxy_login = {};
}

int32_t _kroHttpNeedRetryTransWithAuthInfo(Request& request) {
  const int32_t status = request.response.status;
  // A server that sends a 407 itself is not to have the proxy's password.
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
  if (result == kNotFound) {
    request.server_login.entry.Discard();
    request.proxy_login.entry.Discard();
  }
  if (result == kNotFound || result == kUnknownAuthType) return 0;
  return result < 0 ? result : Side(request, of_proxy ? kProxy : kServer).Answer(challenge);
}

}  // namespace http
