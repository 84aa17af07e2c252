#include "yn_manager/service/completions.h"

#include "yn/auth/token_client.h"
#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

// Returns the getter's own result code if it has failed, and otherwise the operation's.
int32_t Read(auto getter, int32_t request_id, auto... outputs) {
  int32_t code = 0;
  const int32_t result = getter(request_id, &code, outputs...);
  return result < 0 ? result : code;
}

bool NamesAnAccount(const KroYnFixedAccountInfo& account) {
  return account.account_id != 0 && account.yn_id.handle.data[0] != '\0';
}

int32_t AsRejection(int32_t code) {
  return code == KRO_YN_MANAGER_SERVER_ERROR_INVALID_GRANT ? KRO_YN_MANAGER_ERROR_SIGNIN_REJECTED
                                                           : code;
}

// Stores the grant that `getter` reads, unless the command has found one in the cache.
int32_t StoreOwnGrant(UserContext& user, int32_t request_id, auto getter, bool must_be_named) {
  int32_t from_cache = 0;
  int32_t result = _kroYnManagerRequestIsReturnCache(request_id, &from_cache);
  if (result < 0 || from_cache != 0) return result;
  Grant grant = {};
  RefreshToken refresh_token = {};
  result = Read(getter, request_id, &grant, &refresh_token);
  if (result < 0) return result;
  if (must_be_named && !NamesAnAccount(grant.fixed)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  result = user.data().CheckAccountId(grant.fixed.account_id);
  if (result >= 0) result = user.StoreGrant(grant);
  if (result < 0 || !refresh_token.is_set) return result;
  result = kroYnAuthTokenCheckAccessToken(refresh_token.value.text);
  return result < 0 ? result : user.data().SetRefreshToken(refresh_token.value);
}

int32_t OnAccessTokenDone(UserContext& user, int32_t request_id) {
  return StoreOwnGrant(user, request_id, kroYnManagerCoreUpdateAccessTokenResult, false);
}

int32_t OnCheckSigninDone(UserContext& user, int32_t request_id) {
  return StoreOwnGrant(user, request_id, kroYnManagerCoreCheckSigninGetResult, true);
}

bool BringsTokenAndTicket(int32_t request_id) {
  KroYnManagerCoreResultType type;
  return kroYnManagerCoreRequestGetResultType(request_id, &type) >= 0 &&
         type == KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET;
}

int32_t OnTicketDone(UserContext& user, int32_t request_id) {
  int32_t result = 0;
  if (BringsTokenAndTicket(request_id)) {
    Grant grant = {};
    result = Read(kroYnManagerCoreUpdateAccessTokenAndTicketGetResult, request_id, &grant, nullptr);
    if (result >= 0) result = user.StoreGrant(grant);
  }
  Ticket ticket = {};
  if (result >= 0) result = Read(ReadTicket, request_id, &ticket);
  if (result < 0) return result;
  return ticket.size == 0 ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : user.data().SetTicket(ticket);
}

int32_t OnAuthorizationCodeDone(UserContext&, int32_t request_id) {
  KroYnAuthorizationCode code = {};
  const int32_t result = Read(kroYnManagerCoreGetAuthorizationCodeGetResult, request_id, &code);
  return result >= 0 && code.text[0] == '\0' ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : result;
}

int32_t OnCredentialDone(UserContext& user, int32_t request_id) {
  SsoToken sso_token = {};
  Grant grant = {};
  const int32_t result =
      Read(kroYnManagerCoreValidateCredentialGetResult, request_id, &sso_token, &grant, nullptr);
  return result < 0 ? result : SigninByData(user, sso_token.value, grant.fixed);
}

// Returns true if the server had trouble of its own in the request's last exchange. In that case,
// its answer is no refusal of the user, whatever error it contains. A 410 comes from the account
// server itself only if its body has an error number. Gateways also send it, by mistake or during
// maintenance.
bool HasMetServerInTrouble(int32_t request_id) {
  KroYnManagerServerError error;
  kroYnManagerCoreGetServerError(request_id, &error);
  return error.http_status == 429 || error.http_status >= 500 ||
         (error.http_status == 410 && error.code <= 0);
}

}  // namespace

const CommandType kAccessTokenCommand = {.complete = OnAccessTokenDone, .may_sign_out = true};
const CommandType kTicketCommand = {.complete = OnTicketDone, .may_sign_out = true};
const CommandType kAuthorizationCodeCommand = {.complete = OnAuthorizationCodeDone};
const CommandType kSystemUpdateCommand = {.may_sign_out = true};
const CommandType kCredentialCommand = {
    .complete = OnCredentialDone, .may_sign_out = true, .signs_in = true};
const CommandType kPasswordCommand = {.complete = OnCredentialDone, .may_sign_out = true};
const CommandType kCheckSigninCommand = {.complete = OnCheckSigninDone, .may_sign_out = true};
const CommandType kBindCommand = {.signs_in = true};
const CommandType kPlainCommand = {};

int32_t CompleteCommand(const CommandType& type, UserContext* user, int32_t request_id,
                        int32_t result) {
  if (type.signs_in) result = AsRejection(result);
  if (user == nullptr) return result;
  if (result >= 0) result = type.complete == nullptr ? 0 : type.complete(*user, request_id);
  if (result < 0 && type.may_sign_out && !HasMetServerInTrouble(request_id)) {
    user->SignoutIfRefused(result);
  }
  return result;
}

int32_t ReadGrant(int32_t request_id, Grant& grant) {
  return Read(kroYnManagerCoreUpdateAccessTokenResult, request_id, &grant, nullptr);
}

int32_t ReadTicket(int32_t request_id, int32_t* outcome, Ticket* ticket) {
  return BringsTokenAndTicket(request_id)
             ? kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(request_id, outcome, nullptr,
                                                                   ticket)
             : kroYnManagerCoreUpdateTicketGetResult(request_id, outcome, ticket);
}

int32_t SigninByData(UserContext& user, const KroYnSsoToken& sso_token,
                     const KroYnFixedAccountInfo& account) {
  if (!NamesAnAccount(account) || sso_token.text[0] == '\0') {
    return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  }
  const int32_t result = user.data().CheckAccountId(account.account_id);
  return result < 0 ? result : user.data().SetSsoToken(account.yn_id);
}

int32_t BindCompleted(UserContext& user, int32_t request_id) {
  Grant grant = {};
  const int32_t result = _kroYnManagerRequestIsLoginRequest(request_id)
                             ? _kroYnManagerRequestGetAccountInfo(request_id, &grant)
                             : Read(kroYnManagerCoreBindGetResult, request_id, nullptr, &grant);
  if (result < 0) return AsRejection(result);
  if (grant.fixed.account_id == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT_ID;
  if (!NamesAnAccount(grant.fixed)) return KRO_YN_MANAGER_ERROR_NO_ONLINE_ID;
  return user.data().BindAccount(grant.fixed.account_id);
}

}  // namespace KroYnManager
