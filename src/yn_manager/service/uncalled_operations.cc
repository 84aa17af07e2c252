#include "yn_manager/service/uncalled_operations.h"

#include "yn_manager/service/operations.h"

namespace KroYnManager {
namespace {

// Reads the cached access token, or gets a new one and caches it. The request can be used for
// another operation afterwards.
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
