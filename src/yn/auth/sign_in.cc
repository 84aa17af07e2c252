// The functions of account_client.h that get, renew and use a single-sign-on token.

#include <cstdio>
#include <cstring>

#include "base/any_null.h"
#include "base/text.h"
#include "http/uri/uri_parts.h"
#include "yn/auth/account_client.h"
#include "yn/auth/exchange/request_object.h"
#include "yn/auth/hosts.h"

namespace kro::yn::auth {
namespace {

using base::FieldText;

constexpr size_t kLongestLocation = 8192;
constexpr size_t kLongestQueryValue = 255;

struct Cookie {
  explicit Cookie(const KroYnSsoToken& token) {
    snprintf(text, sizeof text, "ynsso=%.*s;", int{sizeof token.text} - 1, token.text);
  }

  char text[sizeof "ynsso=;" + sizeof(KroYnSsoToken::text)];
};

int32_t ParseCookie(std::string_view text, KroYnSsoToken* token) {
  const size_t equals = text.find('=');
  const size_t end = text.find(';', equals);
  if (end == text.npos) return KRO_YN_AUTH_ERROR_BAD_ANSWER;
  if (token != nullptr) base::CopyTerminated(token->text, text.substr(0, end).substr(equals + 1));
  return 0;
}

int32_t ReadSsoToken(Answer& answer, KroYnSsoToken* token) {
  answer.AcceptRedirect();
  bool has_type = false, has_scope = false, has_token = false;
  const int32_t result = answer.ReadOAuthJson([&](const Member& member) {
    has_type |= member.name == "token_type";
    has_scope |= member.name == "scope";
    if (member.name != "ynsso_token") return 0;
    has_token = true;
    return ParseCookie(member.text, token);
  });
  return result < 0 ? result : answer.Finish(has_type && has_scope && has_token);
}

struct Authorization {
  const KroYnSsoToken& sso_token;
  const KroYnClientId& client_id;
  const char* redirect_uri;
  const char* scope;
  const char* state;
  const char* console_token;
};

// Asks for an authorisation code. The server answers with a redirect, which `follow(answer,
// location)` reads. Any other answer can only be a refusal.
int32_t Authorize(Request& request, const Authorization& asked,
                  KroYnAuthCoreServerError* server_error, auto follow) {
  const Cookie cookie(asked.sso_token);
  const Message message = {
      .host = kroYnAuthTokenGetFqdn,
      .path = "/2.0/oauth/authorize",
      .query = {{"redirect_uri", IfGiven(asked.redirect_uri)},
                {"response_type", "code"},
                {"client_id", FieldText(asked.client_id.text)},
                {"scope", IfGiven(asked.scope)},
                {"state", IfGiven(asked.state)},
                {"prompt", "none"}},
      .headers = {{"Cookie", cookie.text}, {"X-YN-CONSOLE-TOKEN", asked.console_token}}};
  return request.Perform(message, server_error, [&](Answer& answer) {
    if (answer.AcceptRedirect()) {
      std::string_view location;
      const int32_t result = answer.Header("Location", location);
      return result < 0 ? result : follow(answer, location);
    }
    const int32_t result = answer.ReadOAuthJson([](const Member&) { return 0; });
    return result < 0 ? result : answer.Finish();
  });
}

// Looks for a refusal in the address that the server redirects to. It is a part of the address's
// query.
int32_t ReadRefusal(Answer& answer, std::string_view location) {
  if (location.empty() || location.size() > kLongestLocation) return KRO_YN_ERROR_OUT_OF_MEMORY;
  http::UriParts uri;
  if (const int32_t result = http::SplitUri(location, uri); result < 0) return result;
  base::TakeUntil(&uri.query, '?');
  while (!uri.query.empty()) {
    std::string_view value = base::TakeUntil(&uri.query, '&');
    if (value.find('=') == value.npos) continue;
    const std::string_view name = base::TakeUntil(&value, '=');
    const bool known = answer.NoteRefusal(name, value) || name == "code" || name == "state";
    if (known && value.size() > kLongestQueryValue) return KRO_YN_ERROR_OUT_OF_MEMORY;
  }
  return answer.Finish();
}

int32_t CopyWhole(std::span<char> field, std::string_view text) {
  if (text.size() >= field.size()) return KRO_YN_ERROR_OUT_OF_MEMORY;
  base::CopyTerminated(field, text);
  return 0;
}

}  // namespace
}  // namespace kro::yn::auth

using namespace kro::yn::auth;

int32_t kroYnAuthCoreAuthenticate(KroYnAuthCoreRequest* request, const KroYnClientId* client_id,
                                  const KroYnClientSecret* client_secret, const char* user_name,
                                  const char* password, KroYnSsoToken* sso_token,
                                  KroYnAuthCoreServerError* server_error) {
  if (base::AnyNull(request, client_id, client_secret, user_name, password)) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  const Message message = {.host = kroYnAuthTokenGetFqdn,
                           .path = kTokenPath,
                           .form = {{"username", user_name},
                                    {"password", password},
                                    {"grant_type", "password"},
                                    {"client_id", FieldText(client_id->text)},
                                    {"client_secret", FieldText(client_secret->text)},
                                    {"scope", "openid"}}};
  return request->Perform(message, server_error,
                          [&](Answer& answer) { return ReadSsoToken(answer, sso_token); });
}

int32_t kroYnAuthCoreRefreshSsoToken(KroYnAuthCoreRequest* request, KroYnSsoToken* sso_token,
                                     const KroYnClientId* client_id,
                                     const KroYnClientSecret* client_secret,
                                     KroYnAuthCoreServerError* server_error) {
  if (base::AnyNull(request, sso_token, client_id, client_secret)) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  const Cookie cookie(*sso_token);
  const Message message = {.host = kroYnAuthTokenGetFqdn,
                           .path = kTokenPath,
                           .headers = {{"Cookie", cookie.text}},
                           .form = {{"grant_type", "sso_cookie"},
                                    {"client_id", FieldText(client_id->text)},
                                    {"client_secret", FieldText(client_secret->text)},
                                    {"scope", "openid"}}};
  return request->Perform(message, server_error,
                          [&](Answer& answer) { return ReadSsoToken(answer, sso_token); });
}

int32_t kroYnAuthCoreAuthorize(KroYnAuthCoreRequest* request, const KroYnSsoToken* sso_token,
                               const KroYnClientId* client_id, const char* redirect_uri,
                               const char* scope, const char* console_token,
                               uint32_t console_token_length, KroYnAuthorizationCode* code,
                               KroYnAuthCoreServerError* server_error) {
  if (base::AnyNull(request, sso_token, client_id)) return KRO_YN_ERROR_INVALID_ARGUMENT;
  if (console_token_length == 0) console_token = nullptr;
  KroYnAuthorizationCode granted = {};
  const auto read_code = [&](Answer& answer, std::string_view location) {
    std::string_view text;
    int32_t result = ReadRefusal(answer, location);
    if (result >= 0) result = answer.Header("X-YN-GRANT-CODE", text);
    return result < 0 ? result : CopyWhole(granted.text, text);
  };
  const int32_t result =
      Authorize(*request, {*sso_token, *client_id, redirect_uri, scope, nullptr, console_token},
                server_error, read_code);
  if (result >= 0 && code != nullptr) *code = granted;
  return result;
}

int32_t kroYnAuthCoreAuthorizeRedirect(KroYnAuthCoreRequest* request,
                                       const KroYnSsoToken* sso_token,
                                       const KroYnClientId* client_id, const char* redirect_uri,
                                       const char* scope, const char* state,
                                       const char* console_token, uint32_t console_token_length,
                                       uint32_t location_size, char* location,
                                       KroYnAuthCoreServerError* server_error) {
  if (base::AnyNull(request, sso_token, client_id, redirect_uri, location) || location_size == 0) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  if (console_token_length == 0) console_token = nullptr;
  location[0] = '\0';  // for an answer that neither redirects nor refuses
  return Authorize(*request, {*sso_token, *client_id, redirect_uri, scope, state, console_token},
                   server_error, [&](Answer&, std::string_view text) {
                     if (text.empty()) return KRO_YN_AUTH_ERROR_EMPTY_LOCATION;
                     return CopyWhole({location, location_size}, text);
                   });
}

int32_t kroYnAuthCoreParseSsoCookie(const char* text, uint32_t max_length,
                                    KroYnSsoToken* sso_token) {
  const size_t length = text == nullptr ? 0 : strnlen(text, max_length);
  return length == 0 ? KRO_YN_ERROR_INVALID_ARGUMENT : ParseCookie({text, length}, sso_token);
}
