#include "yn_manager/service/completions.h"

#include "yn/auth/token_client.h"
#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

// A getter has two codes: its own, and that of the operation.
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
  bool has_refresh_token = false;
  KroYnAccessToken refresh_token = {};
  result = Read(getter, request_id, &grant.access_token, &grant.id_token, &grant.fixed,
                &grant.variable, &grant.parental, &has_refresh_token, &refresh_token);
  if (result < 0) return result;
  if (must_be_named && !NamesAnAccount(grant.fixed)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  result = user.data().CheckAccountId(grant.fixed.account_id);
  if (result >= 0) result = user.StoreGrant(grant);
  if (result < 0 || !has_refresh_token) return result;
  result = kroYnAuthTokenCheckAccessToken(refresh_token.text);
  return result < 0 ? result : user.data().SetRefreshToken(refresh_token);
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
    result =
        Read(kroYnManagerCoreUpdateAccessTokenAndTicketGetResult, request_id, &grant.access_token,
             &grant.id_token, &grant.fixed, &grant.variable, &grant.parental, 0, nullptr, nullptr);
    if (result >= 0) result = user.StoreGrant(grant);
  }
  char ticket[KRO_YN_MANAGER_TICKET_CAPACITY];
  uint32_t size = 0;
  if (result >= 0) result = Read(ReadTicket, request_id, sizeof(ticket), &size, ticket);
  if (result < 0) return result;
  return size == 0 ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : user.data().SetTicket({ticket, size});
}

int32_t OnAuthorizationCodeDone(UserContext&, int32_t request_id) {
  KroYnAuthorizationCode code = {};
  const int32_t result = Read(kroYnManagerCoreGetAuthorizationCodeGetResult, request_id, &code);
  return result >= 0 && code.text[0] == '\0' ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : result;
}

int32_t OnCredentialDone(UserContext& user, int32_t request_id) {
  KroYnSsoToken sso_token = {};
  KroYnFixedAccountInfo account = {};
  const int32_t result = Read(kroYnManagerCoreValidateCredentialGetResult, request_id, &sso_token,
                              nullptr, nullptr, &account, nullptr, nullptr, nullptr, nullptr);
  return result < 0 ? result : SigninByData(user, sso_token, account);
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
  if (result < 0 && type.may_sign_out) user->SignoutIfRefused(result);
  return result;
}

int32_t ReadGrant(int32_t request_id, Grant& grant) {
  return Read(kroYnManagerCoreUpdateAccessTokenResult, request_id, &grant.access_token,
              &grant.id_token, &grant.fixed, &grant.variable, &grant.parental, nullptr, nullptr);
}

int32_t ReadTicket(int32_t request_id, int32_t* outcome, uint32_t capacity, uint32_t* size,
                   char* buffer) {
  if (!BringsTokenAndTicket(request_id)) {
    return kroYnManagerCoreUpdateTicketGetResult(request_id, outcome, capacity, size, buffer);
  }
  return kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(
      request_id, outcome, nullptr, nullptr, nullptr, nullptr, nullptr, capacity, size, buffer);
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
  KroYnFixedAccountInfo account = {};
  const int32_t result =
      _kroYnManagerRequestIsLoginRequest(request_id)
          ? _kroYnManagerRequestGetAccountInfo(request_id, &account, nullptr, nullptr)
          : Read(kroYnManagerCoreBindGetResult, request_id, nullptr, nullptr, nullptr, &account,
                 nullptr, nullptr);
  if (result < 0) return AsRejection(result);
  if (account.account_id == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT_ID;
  if (!NamesAnAccount(account)) return KRO_YN_MANAGER_ERROR_NO_ONLINE_ID;
  return user.data().BindAccount(account.account_id);
}

}  // namespace KroYnManager
