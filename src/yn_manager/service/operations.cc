#include "yn_manager/service/operations.h"

#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

int32_t AttachGrant(int32_t request_id, const Grant& grant) {
  return AttachResult<KroYnManagerCoreResultUpdateAccessToken>(request_id, grant);
}

// A command that has waited behind another of its user finds what that one has fetched.
bool AnswerFromCache(const Job& job) {
  const UserCall user(job.login, job.user_id, Gate::kTokenCached);
  return user && AttachGrant(job.request_id, user->data().grant()) >= 0 &&
         _kroYnManagerRequestSetReturnCache(job.request_id, 1) >= 0;
}

// The refresh token is taken only now: the command before may have lost it.
int32_t UpdateAccessToken(const Job& job, Gate gate = Gate::kSignedIn) {
  KroYnAccessToken refresh_token;
  {
    const UserCall user(job.login, job.user_id, gate);
    if (!user) return user.error();
    refresh_token = *user->data().refresh_token();
  }
  return kroYnManagerCoreUpdateAccessToken(job.request_id, &refresh_token);
}

// With the cached access token, or together with a new one.
int32_t UpdateTicket(const Job& job) {
  auto* exchange = kroYnManagerCoreUpdateAccessTokenAndTicket;
  KroYnAccessToken token;
  {
    const UserCall user(job.login, job.user_id, Gate::kSignedIn);
    if (!user) return user.error();
    token = *user->data().refresh_token();
    if (const Grant* grant = user->ValidGrant()) {
      exchange = kroYnManagerCoreUpdateTicket;
      token = grant->access_token;
    }
  }
  return exchange(job.request_id, &token);
}

// The cached access token, or a new one, which is cached too. The request is left unused.
int32_t ObtainAccessToken(const Job& job, KroYnAccessToken& token) {
  {
    const UserCall user(job.login, job.user_id, Gate::kTokenCached);
    if (user) token = user->data().grant().access_token;
    if (user.error() != KRO_YN_MANAGER_ERROR_NOT_CACHED) return user.error();
  }
  Grant grant = {};
  int32_t result = UpdateAccessToken(job);
  if (result >= 0) result = ReadGrant(job.request_id, grant);
  if (result < 0) return result;
  token = grant.access_token;
  const UserCall user(job.login, job.user_id, Gate::kSignedIn);
  if (!user) return user.error();
  result = user->data().CheckAccountId(grant.fixed.account_id);
  if (result >= 0) result = user->StoreGrant(grant);
  return result < 0 ? result : kroYnManagerCoreRequestClearUsedFlag(job.request_id);
}

}  // namespace

int32_t BeginGetHulToken(const Operation& operation, const KroYnOnlineId& online_id) {
  const UserCall user = operation.FindUser(online_id, Gate::kTokenCached);
  if (user) {
    const int32_t stored = AttachGrant(operation.request_id, user->data().grant());
    return operation.AnswerAtOnce(stored == KRO_YN_MANAGER_ERROR_RESULT_ALREADY_SET ? 0 : stored);
  }
  if (user.error() != KRO_YN_MANAGER_ERROR_NOT_CACHED) return user.error();
  return operation.Queue(user->user_id(), kAccessTokenCommand, [](const Job& job) {
    return AnswerFromCache(job) ? 0 : UpdateAccessToken(job);
  });
}

int32_t BeginUpdateHulToken(const Operation& operation, const KroYnOnlineId& online_id) {
  const UserCall user = operation.FindUser(online_id, Gate::kSignedIn);
  if (!user) return user.error();
  return operation.Queue(user->user_id(), kAccessTokenCommand,
                         [](const Job& job) { return UpdateAccessToken(job); });
}

int32_t BeginUpdateAccessTokenInternal(LoginSvc& login, int32_t user_id, RequestCallback callback) {
  const UserCall user(login, user_id, Gate::kSignedInOrTemporarilyOut);
  if (!user) return user.error();
  const int32_t id = kroYnManagerCoreCreateRequest();
  if (id < 0) return id;
  const int32_t result = login.Queue(
      {id, user_id, callback, true}, kAccessTokenCommand, [job = Job{login, user_id, id}] {
        return UpdateAccessToken(job, Gate::kSignedInOrTemporarilyOut);
      });
  if (result < 0) kroYnManagerCoreDeleteRequest(id);
  return result;
}

int32_t EndGetHulToken(const Operation& operation, int32_t* outcome, Grant* grant) {
  return operation.End(outcome, kroYnManagerCoreUpdateAccessTokenResult, grant, nullptr);
}

int32_t BeginGetTicket(const Operation& operation, const KroYnOnlineId& online_id) {
  const UserCall user = operation.FindUser(online_id, Gate::kSignedIn);
  if (!user) return user.error();
  if (const Ticket* ticket = user->data().GetTicket()) {
    kroYnManagerCoreRequestClearUsedFlag(operation.request_id);
    return operation.AnswerAtOnce(
        AttachResult<KroYnManagerCoreResultUpdateTicket>(operation.request_id, *ticket));
  }
  return operation.Queue(user->user_id(), kTicketCommand, UpdateTicket);
}

int32_t EndGetTicket(const Operation& operation, int32_t* outcome, Ticket* ticket) {
  operation.End(outcome, ReadTicket, ticket);
  return operation.login.Delivered(0);
}

int32_t BeginGetWebAppToken(const Operation& operation, const KroYnOnlineId& online_id,
                            const char* redirect_uri, const char* scope) {
  const UserCall user = operation.FindUser(online_id, Gate::kSignedInOrTemporarilyOut);
  if (!user) return user.error();
  const auto run = [uri = UriText(redirect_uri), scopes = ScopeText(scope)](const Job& job) {
    return kroYnManagerCoreGetAppAccessToken(job.request_id, &kNoSsoToken, uri.or_empty(),
                                             scopes.or_empty());
  };
  return operation.Queue(user->user_id(), kPlainCommand, run);
}

int32_t EndGetWebAppToken(const Operation& operation, int32_t* outcome, Grant* grant) {
  return operation.End(outcome, kroYnManagerCoreGetAppAccessTokenGetResult, grant);
}

int32_t QueueAuthorizationCode(const Operation& operation, int32_t user_id,
                               const KroYnClientId& client_id, const char* redirect_uri,
                               const char* scope) {
  KroYnSsoToken sso_token = kNoSsoToken;
  if (_kroYnManagerRequestIsLoginRequest(operation.request_id)) {
    const int32_t result = _kroYnManagerRequestGetSsoToken(operation.request_id, &sso_token);
    if (result < 0) return result;
  }
  const auto run = [=, uri = UriText(redirect_uri), scopes = ScopeText(scope)](const Job& job) {
    KroYnAuthorizationCode unused;
    return kroYnManagerCoreGetAuthorizationCode(job.request_id, &sso_token, &client_id,
                                                uri.or_empty(), scopes.or_null(), &unused);
  };
  return operation.Queue(user_id, kAuthorizationCodeCommand, run);
}

int32_t BeginGetAuthorizationCode(const Operation& operation, const KroYnOnlineId& online_id,
                                  const KroYnClientId& client_id, const char* redirect_uri,
                                  const char* scope) {
  const bool is_login = _kroYnManagerRequestIsLoginRequest(operation.request_id);
  const UserCall user = operation.FindUser(online_id, is_login ? Gate::kAnybody : Gate::kSignedIn);
  if (!user) return user.error();
  return QueueAuthorizationCode(operation, user->user_id(), client_id, redirect_uri, scope);
}

int32_t EndGetAuthorizationCode(const Operation& operation, int32_t* outcome,
                                KroYnAuthorizationCode* code) {
  return operation.End(outcome, kroYnManagerCoreGetAuthorizationCodeGetResult, code);
}

int32_t BeginGetAuthorizationCodeRedirect(const Operation& operation,
                                          const KroYnOnlineId& online_id,
                                          const KroYnClientId& client_id, const char* redirect_uri,
                                          const char* scope, const char* state) {
  const UserCall user = operation.FindUser(online_id, Gate::kSignedIn);
  if (!user) return user.error();
  const auto run = [client_id, uri = UriText(redirect_uri), scopes = ScopeText(scope),
                    echo = Text<1024>(state)](const Job& job) {
    return kroYnManagerCoreGetAuthorizationCodeRedirect(
        job.request_id, &kNoSsoToken, &client_id, uri.or_empty(), scopes.or_null(), echo.or_null());
  };
  return operation.Queue(user->user_id(), kPlainCommand, run);
}

int32_t EndGetAuthorizationCodeRedirect(const Operation& operation, int32_t* outcome,
                                        uint32_t capacity, char* location) {
  return operation.End(outcome, kroYnManagerCoreGetAuthorizationCodeRedirectGetResult, capacity,
                       location);
}

int32_t BeginGetGameTitleToken(const Operation& operation, const KroYnOnlineId& online_id,
                               const KroYnTitleId& title_id, int32_t number) {
  const UserCall user = operation.FindUser(online_id, Gate::kSignedIn);
  if (!user) return user.error();
  const auto run = [=](const Job& job) {
    KroYnAccessToken token;
    const int32_t result = ObtainAccessToken(job, token);
    if (result < 0) return result;
    KroYnTitleToken unused;
    return kroYnManagerCoreGetTitleToken(job.request_id, &online_id, &title_id, number, &token,
                                         &unused);
  };
  return operation.Queue(user->user_id(), kPlainCommand, run);
}

int32_t EndGetGameTitleToken(const Operation& operation, int32_t* outcome, KroYnTitleToken* token) {
  return operation.End(outcome, kroYnManagerCoreGetTitleTokenGetResult, token);
}

int32_t BeginCheckTitleSystemUpdate(const Operation& operation, const KroYnOnlineId* online_id,
                                    const char* title_id, bool as_error) {
  if (online_id == nullptr) {
    return operation.AnswerForNobody(
        AttachResult<KroYnManagerCoreResultCheckSystemUpdate>(operation.request_id));
  }
  const UserCall user = operation.FindUser(*online_id, Gate::kSignedIn);
  if (!user) return user.error();
  const auto run = [title = Text<13>(title_id), as_error](const Job& job) {
    bool required;
    KroYnManagerSystemUpdateLevel level;
    return kroYnManagerCoreCheckSystemUpdate(job.request_id,
                                             KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_TITLE,
                                             title.or_empty(), as_error, &required, &level);
  };
  return operation.Queue(user->user_id(), kSystemUpdateCommand, run);
}

int32_t EndCheckTitleSystemUpdate(const Operation& operation, int32_t* outcome,
                                  SystemUpdate* update) {
  return operation.End(outcome, kroYnManagerCoreCheckSystemUpdateGetResult, update);
}

int32_t BeginCheckTitlePatch(const Operation& operation, const KroYnOnlineId* online_id,
                             const char* title_id, const char* content_id, const char* version,
                             bool as_error) {
  if (online_id == nullptr) {
    return operation.AnswerForNobody(
        AttachResult<KroYnManagerCoreResultCheckTitlePatch>(operation.request_id));
  }
  const UserCall user = operation.FindUser(*online_id, Gate::kSignedIn);
  if (!user) return user.error();
  const auto run = [title = Text<13>(title_id), content = Text<48>(content_id),
                    installed = Text<8>(version), as_error](const Job& job) {
    return kroYnManagerCoreCheckTitlePatch(job.request_id, title.or_empty(), content.or_empty(),
                                           installed.or_empty(), as_error, nullptr, nullptr);
  };
  return operation.Queue(user->user_id(), kPlainCommand, run);
}

int32_t EndCheckTitlePatch(const Operation& operation, int32_t* outcome, TitlePatch* patch) {
  return operation.End(outcome, kroYnManagerCoreCheckTitlePatchGetResult, patch);
}

int32_t BeginPfAuth(const Operation& operation, int32_t number) {
  const auto run = [number](const Job& job) {
    return kroYnManagerCorePfAuth(job.request_id, number);
  };
  return operation.login.Delivered(operation.Queue(kNoUser, kPlainCommand, run));
}

int32_t EndPfAuth(const Operation& operation, int32_t* outcome) {
  return operation.End(outcome, kroYnManagerCorePfAuthGetResult);
}

}  // namespace KroYnManager
