#include "yn/auth/token_client.h"

#include "base/any_null.h"
#include "base/text.h"
#include "yn/auth/exchange/request_object.h"
#include "yn/auth/hosts.h"

namespace kro::yn::auth {
namespace {

// The records that an operation fills. Each may be null.
struct Outputs {
  KroYnAccessToken* access_token;
  KroYnIdToken* id_token;
  bool* has_refresh_token;
  KroYnAccessToken* refresh_token;
};

class GrantReader {
 public:
  explicit GrantReader(const Outputs& outputs) : out_(outputs) {}

  int32_t Read(Answer& answer) {
    const int32_t result = answer.ReadOAuthJson([&](const Member& member) {
      if (member.name == "description") base::CopyTerminated(answer.error.description, member.text);
      return Take(member);
    });
    return result < 0 ? result : answer.Finish(has_expiry_ && has_type_ && has_token_);
  }

 private:
  int32_t Take(const Member& member) {
    if (member.name == "expires_in") {
      TakeExpiry(LeadingNumber(member.text));
    } else if (member.name == "token_type") {
      has_type_ = true;
    } else if (member.name == "access_token") {
      has_token_ = true;
      return CopyWhole(out_.access_token, member.text);
    } else if (member.name == "id_token" && out_.id_token != nullptr) {
      base::CopyTerminated(out_.id_token->text, member.text);
    } else if (member.name == "refresh_token") {
      if (out_.has_refresh_token != nullptr) *out_.has_refresh_token = true;
      if (out_.refresh_token != nullptr) out_.refresh_token->expires = 0;
      return CopyWhole(out_.refresh_token, member.text);
    }
    return 0;
  }

  // Copies a token, but never only a part of it, because that would be useless.
  static int32_t CopyWhole(KroYnAccessToken* token, std::string_view text) {
    if (token == nullptr) return 0;
    if (text.size() >= sizeof token->text) return KRO_YN_AUTH_ERROR_BAD_ANSWER;
    base::CopyTerminated(token->text, text);
    return 0;
  }

  // Without the network clock, nobody knows when the tokens expire. They can be used all the same.
  void TakeExpiry(int32_t seconds) {
    has_expiry_ = true;
    KroRtcTick expiry = 0;
    if (kroRtcGetCurrentNetworkTick(&expiry) >= 0) kroRtcTickAddSeconds(&expiry, &expiry, seconds);
    if (out_.id_token != nullptr) out_.id_token->expires = expiry;
    if (out_.access_token != nullptr) out_.access_token->expires = expiry;
  }

  const Outputs out_;
  bool has_expiry_ = false;
  bool has_type_ = false;
  bool has_token_ = false;
};

int32_t Grant(Request& request, std::initializer_list<Field> form, const Outputs& outputs,
              KroYnAuthTokenServerError* server_error) {
  return request.Perform({.host = kroYnAuthTokenGetFqdn,
                          .path = kTokenPath,
                          .form = form,
                          .room = 1024,
                          .value_room = 512},
                         server_error,
                         [&](Answer& answer) { return GrantReader(outputs).Read(answer); });
}

}  // namespace
}  // namespace kro::yn::auth

using base::FieldText;
using kro::yn::auth::Grant, kro::yn::auth::IfGiven;

int32_t kroYnAuthTokenGetAuthToken(KroYnAuthTokenRequest* request, const KroYnClientId* client_id,
                                   const KroYnClientSecret* client_secret,
                                   const KroYnAuthorizationCode* code, const char* redirect_uri,
                                   KroYnAccessToken* access_token, KroYnIdToken* id_token,
                                   bool* has_refresh_token, KroYnAccessToken* refresh_token,
                                   KroYnAuthTokenServerError* server_error) {
  if (base::AnyNull(request, client_id, client_secret, code)) return KRO_YN_ERROR_INVALID_ARGUMENT;
  return Grant(*request,
               {{"code", FieldText(code->text)},
                {"grant_type", "authorization_code"},
                {"redirect_uri", IfGiven(redirect_uri)},
                {"client_id", FieldText(client_id->text)},
                {"client_secret", FieldText(client_secret->text)}},
               {access_token, id_token, has_refresh_token, refresh_token}, server_error);
}

int32_t kroYnAuthTokenGetAuthTokenByRefreshToken(
    KroYnAuthTokenRequest* request, const KroYnClientId* client_id,
    const KroYnClientSecret* client_secret, const KroYnAccessToken* refresh_token,
    const char* scope, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnAuthTokenServerError* server_error, bool* has_new_refresh_token,
    KroYnAccessToken* new_refresh_token) {
  if (base::AnyNull(request, client_id, client_secret, refresh_token)) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  if (id_token != nullptr) *id_token = {};
  return Grant(*request,
               {{"scope", IfGiven(scope)},
                {"grant_type", "refresh_token"},
                {"refresh_token", FieldText(refresh_token->text)},
                {"client_id", FieldText(client_id->text)},
                {"client_secret", FieldText(client_secret->text)}},
               {access_token, id_token, has_new_refresh_token, new_refresh_token}, server_error);
}

int32_t kroYnAuthTokenGetNativeError(int32_t http_status, int32_t has_detail, int32_t code) {
  if (http_status != 410 && http_status != 503 && has_detail != 0 && code != -1) {
    return code >= 0 && code <= 0xffff ? KRO_YN_AUTH_SERVER_ERROR_CODE | code
                                       : KRO_YN_SERVER_ERROR_UNKNOWN;
  }
  return http_status >= 100 && http_status <= 599 ? KRO_YN_AUTH_SERVER_ERROR_STATUS | http_status
                                                  : KRO_YN_SERVER_ERROR_UNKNOWN;
}
