#include "yn_manager/service/login_requests.h"

#include "yn/auth/account_client.h"
#include "yn/auth/token_client.h"
#include "yn_manager/data/util.h"
#include "yn_manager/requests/client.h"
#include "yn_manager/requests/core.h"
#include "yn_manager/service/operations.h"

namespace KroYnManager {
namespace {

constexpr uint32_t kTextLimit = 2048;

int32_t GetUserOfLoginRequest(int32_t request_id, int32_t& user_id) {
  if (!_kroYnManagerRequestIsLoginRequest(request_id)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return _kroYnManagerRequestGetLocalUserId(request_id, &user_id);
}

// For each Begin that works with a user in any state, and even without a user.
int32_t BeginForAnybody(const Operation& operation, auto queue) {
  int32_t user_id = kNoUser;
  const int32_t result = GetUserOfLoginRequest(operation.request_id, user_id);
  if (result < 0) return result;
  if (user_id == kNoUser) return operation.login.Delivered(queue(kNoUser));
  const UserCall user = operation.FindUser(user_id, Gate::kAnybody);
  return user ? queue(user_id) : user.error();
}

// Begins a sign-in, unless the user's account belongs to another service environment.
int32_t BeginSignin(const Operation& operation, int32_t user_id, Gate gate, const CommandType& type,
                    auto run) {
  const UserCall user = operation.FindUser(user_id, gate);
  const int32_t result = user ? user->data().CanSignin() : user.error();
  return result < 0 ? result : operation.Queue(user_id, type, run);
}

auto ValidateCredential(const KroYnLoginId& login_id, const KroYnPassword& password) {
  return [=](const Job& job) {
    uint64_t account_id;
    return kroYnManagerCoreValidateCredential(job.request_id, &login_id, &password, &account_id);
  };
}

int32_t CheckSignin(const Job& job) {
  const int32_t cached = UserCall(job.login, job.user_id, Gate::kTokenCached).error();
  if (cached == KRO_YN_MANAGER_ERROR_USER_NOT_FOUND) return cached;
  _kroYnManagerRequestSetReturnCache(job.request_id, cached == 0);
  if (cached == 0) return kroYnManagerCoreSetResultCode(job.request_id, 0);
  return kroYnManagerCoreCheckSignin(job.request_id, &kNoSsoToken,
                                     !job.login.IsValidRefreshToken(job.user_id));
}

// Ends an operation whose output is in the login request itself.
int32_t EndWithField(const Operation& operation, int32_t* outcome, auto read_field) {
  return operation.End(outcome, [&](int32_t id, int32_t* code) {
    const int32_t result = kroYnManagerCoreGetResultCode(id, code);
    return result < 0 || *code < 0 ? result : read_field(id);
  });
}

}  // namespace

int32_t CreateLoginRequest(LoginSvc& login, int32_t user_id) {
  const int32_t id = kroYnManagerCoreCreateLoginRequest(user_id);
  if (id < 0) return id;
  int32_t result = AttachResult<KroYnManagerCoreResultLoginRequest>(id);
  if (result >= 0 && user_id != kNoUser) {
    const UserCall user(login, user_id);
    result = user.error();
    if (user && user->Pass(Gate::kSignedInOrTemporarilyOut) == 0) {
      user->MarkSsoTokenMissing();
      result = KRO_YN_MANAGER_ERROR_SIGNED_OUT;
    }
  }
  if (result < 0) kroYnManagerCoreDeleteRequest(id);
  return result < 0 ? result : id;
}

int32_t LoginAddJsonInfo(LoginSvc& login, int32_t request_id, const char* sso_cookie,
                         const char* user_info) {
  if (sso_cookie == nullptr || user_info == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  const bool has_cookie = sso_cookie[0] != '\0';
  KroYnSsoToken token = {};
  Grant grant = {};
  int32_t user_id = kNoUser;
  int32_t result = has_cookie ? kroYnAuthCoreParseSsoCookie(sso_cookie, kTextLimit, &token) : 0;
  if (result >= 0) {
    result = kroYnAuthCoreParseJsonUserInfo(user_info, kTextLimit, &grant.fixed, &grant.variable,
                                            &grant.parental);
  }
  if (result >= 0) result = GetUserOfLoginRequest(request_id, user_id);
  if (result >= 0 && has_cookie) result = _kroYnManagerRequestSetSsoToken(request_id, &token);
  if (result >= 0) result = _kroYnManagerRequestSetAccountInfo(request_id, &grant);
  if (result < 0) return result;
  if (user_id == kNoUser) return login.Delivered(result);
  const UserCall user(login, user_id, Gate::kAnybody, LoginSvc::kAlways);
  if (!user) return user.error();
  result = _kroYnManagerRequestGetSsoToken(request_id, &token);
  if (result >= 0) result = user->Pass(Gate::kSignedUp);
  return result < 0 ? result : SigninByData(*user, token, grant.fixed);
}

int32_t LoginBind(LoginSvc& login, int32_t request_id, int32_t user_id) {
  if (const int32_t result = login.AddUser(user_id); result < 0) return result;
  const UserCall user(login, user_id);
  return user ? BindCompleted(*user, request_id) : user.error();
}

int32_t LoginGetEmail(int32_t request_id, KroYnLoginId& login_id) {
  return _kroYnManagerRequestGetEmail(request_id, &login_id);
}

int32_t LoginGetAccountInfo(int32_t request_id, uint64_t* account_id, KroYnOnlineId* online_id) {
  Grant grant = {};
  const int32_t result = _kroYnManagerRequestGetAccountInfo(request_id, &grant);
  if (result < 0) return result;
  if (account_id != nullptr) *account_id = grant.fixed.account_id;
  if (online_id != nullptr) *online_id = grant.fixed.yn_id.handle;
  return result;
}

int32_t ParseJsonUserInfo(const char* user_info, KroYnManagerJsonUserInfo& info) {
  KroYnFixedAccountInfo fixed = {};
  KroYnVariableAccountInfo variable = {};
  KroYnParentalControlInfo parental = {};
  const int32_t result =
      kroYnAuthCoreParseJsonUserInfo(user_info, kTextLimit, &fixed, &variable, &parental);
  if (result >= 0) info = {fixed.account_id, fixed.yn_id};
  return result;
}

int32_t ParseIdToken(const char* id_token, KroYnIdTokenInfo& info) {
  return kroYnAuthTokenParseIdToken(id_token, &info);
}

int32_t BeginLoginValidateCredential(const Operation& operation, const KroYnLoginId& login_id,
                                     const KroYnPassword& password) {
  int32_t user_id = kNoUser;
  const int32_t result = GetUserOfLoginRequest(operation.request_id, user_id);
  if (result < 0) return result;
  _kroYnManagerRequestSetEmail(operation.request_id, &login_id);
  if (user_id != kNoUser) {
    return BeginSignin(operation, user_id, Gate::kSignedUp, kCredentialCommand,
                       ValidateCredential(login_id, password));
  }
  const auto bind = [=](const Job& job) {
    uint64_t account_id;
    return kroYnManagerCoreBind(job.request_id, nullptr, &login_id, &password, &account_id);
  };
  return operation.login.Delivered(operation.Queue(kNoUser, kBindCommand, bind));
}

int32_t BeginLoginCheckSignin(const Operation& operation) {
  int32_t user_id = kNoUser;
  const int32_t result = GetUserOfLoginRequest(operation.request_id, user_id);
  if (result < 0) return result;
  const UserCall user = operation.FindUser(user_id, Gate::kSignedInOrTemporarilyOut);
  if (!user) return user.error();
  if (user->Pass(Gate::kTokenCached) == 0) {
    return operation.AnswerAtOnce(kroYnManagerCoreSetResultCode(operation.request_id, 0));
  }
  return operation.Queue(user_id, kCheckSigninCommand, CheckSignin);
}

int32_t BeginLoginGetWebAccessToken(const Operation& operation) {
  return BeginForAnybody(operation, [&](int32_t user_id) {
    KroYnSsoToken sso_token;
    const int32_t result = _kroYnManagerRequestGetSsoToken(operation.request_id, &sso_token);
    if (result < 0) return result;
    return operation.Queue(user_id, kPlainCommand, [sso_token](const Job& job) {
      char scopes[KRO_YN_MANAGER_SCOPE_LIST_SIZE];
      kroYnManagerUtilGetHulScopeList(scopes, sizeof(scopes));
      return kroYnManagerCoreGetAppAccessTokenByClientId(
          job.request_id, &sso_token, &kSystemClientId, kConsoleRedirectUri, scopes);
    });
  });
}

int32_t BeginLoginGetAuthorizationCode(const Operation& operation, const KroYnClientId& client_id,
                                       const char* redirect_uri, const char* scope) {
  return BeginForAnybody(operation, [&](int32_t user_id) {
    return QueueAuthorizationCode(operation, user_id, client_id, redirect_uri, scope);
  });
}

int32_t BeginValidateQrCodeSession(const Operation& operation, int32_t user_id,
                                   const KroYnQrCodeSession& session) {
  return BeginSignin(operation, user_id, Gate::kSignedUp, kCredentialCommand, [=](const Job& job) {
    uint64_t account_id;
    return kroYnManagerCoreValidateQrCodeSession(job.request_id, &session, &account_id);
  });
}

int32_t BeginRevalidatePassword(const Operation& operation, int32_t user_id,
                                const KroYnLoginId& login_id, const KroYnPassword& password) {
  return BeginSignin(operation, user_id, Gate::kSignedIn, kPasswordCommand,
                     ValidateCredential(login_id, password));
}

int32_t EndLoginGetWebAccessToken(const Operation& operation, int32_t* outcome, Grant* grant) {
  return EndWithField(operation, outcome,
                      [&](int32_t id) { return _kroYnManagerRequestGetAccountInfo(id, grant); });
}

int32_t EndLoginGetAuthorizationCode(const Operation& operation, int32_t* outcome,
                                     KroYnAuthorizationCode* code) {
  return EndWithField(operation, outcome,
                      [&](int32_t id) { return _kroYnManagerRequestGetAuthCode(id, code); });
}

int32_t EndSignin(const Operation& operation, int32_t* outcome) {
  return operation.End(outcome, kroYnManagerCoreGetResultCode);
}

}  // namespace KroYnManager
