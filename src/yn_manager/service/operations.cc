#include "yn_manager/service/operations.h"

#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

int32_t AttachGrant(int32_t request_id, const Grant& grant) {
  return AttachResult<KroYnManagerCoreResultUpdateAccessToken>(request_id, grant);
}

// Answers from the cache if it has a token by now: the user's previous command may have fetched one
// while this command waited.
bool AnswerFromCache(const Job& job) {
  const UserCall user(job.login, job.user_id, Gate::kTokenCached);
  return user && AttachGrant(job.request_id, user->data().grant()) >= 0 &&
         _kroYnManagerRequestSetReturnCache(job.request_id, 1) >= 0;
}

// Gets a ticket for the cached access token. If there is none, gets a new token first.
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

}  // namespace

int32_t UpdateAccessToken(const Job& job, Gate gate) {
  KroYnAccessToken refresh_token;
  {
    const UserCall user(job.login, job.user_id, gate);
    if (!user) return user.error();
    refresh_token = *user->data().refresh_token();
  }
  return kroYnManagerCoreUpdateAccessToken(job.request_id, &refresh_token);
}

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

}  // namespace KroYnManager
