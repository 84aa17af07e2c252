#include "yn_manager/service/operations.h"

#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

int32_t AttachGrant(int32_t request_id, const Grant& grant) {
  return AttachResult<KroYnManagerCoreResultUpdateAccessToken>(
      request_id, grant.access_token, grant.id_token, grant.fixed, grant.variable, grant.parental);
}

int32_t AttachTicket(int32_t request_id, std::span<const char> bytes) {
  Ticket ticket = {static_cast<uint32_t>(bytes.size()), {}};
  std::ranges::copy(bytes, ticket.bytes);
  return AttachResult<KroYnManagerCoreResultUpdateTicket>(request_id, ticket);
}

KroYnAccessToken RefreshTokenOf(UserContext& user) {
  const KroYnAccessToken* const token = user.data().refresh_token();
  return token == nullptr ? KroYnAccessToken{} : *token;
}

// A command that has waited behind another of its user finds what that one has fetched.
bool AnswerFromCache(LoginSvc& login, int32_t user_id, int32_t request_id) {
  const int32_t result = login.WithUser(user_id, Gate::kTokenCached, [&](UserContext& user) {
    return AttachGrant(request_id, user.data().grant());
  });
  return result >= 0 && _kroYnManagerRequestSetReturnCache(request_id, 1) >= 0;
}

int32_t QueueTokenUpdate(LoginSvc& login, const Command::Address& address, UserContext& user) {
  return login.Queue(address, kAccessTokenCommand,
                     [id = address.request_id, token = RefreshTokenOf(user)] {
                       return kroYnManagerCoreUpdateAccessToken(id, &token);
                     });
}

// The cached access token, or a new one, which is cached too. The request is left unused.
int32_t ObtainAccessToken(LoginSvc& login, int32_t user_id, int32_t request_id,
                          const KroYnAccessToken& refresh_token, KroYnAccessToken& token) {
  const auto copy_cached = [&](UserContext& user) {
    token = user.data().grant().access_token;
    return 0;
  };
  int32_t result = login.WithUser(user_id, Gate::kTokenCached, copy_cached);
  if (result >= 0 || result == KRO_YN_MANAGER_ERROR_USER_NOT_FOUND) return result;
  Grant grant = {};
  result = kroYnManagerCoreUpdateAccessToken(request_id, &refresh_token);
  if (result >= 0) result = ReadGrant(request_id, grant);
  if (result < 0) return result;
  token = grant.access_token;
  result = login.WithUser(user_id, Gate::kSignedIn, [&](UserContext& user) {
    const int32_t same = user.data().CheckAccountId(grant.fixed.account_id);
    return same < 0 ? same : user.StoreGrant(grant);
  });
  return result < 0 ? result : kroYnManagerCoreRequestClearUsedFlag(request_id);
}

int32_t AnswerForNobody(const Operation& operation, int32_t stored) {
  return operation.login.Delivered(operation.AnswerAtOnce(stored), LoginSvc::kAlways);
}

}  // namespace

int32_t BeginGetHulToken(const Operation& operation, const KroYnOnlineId& online_id) {
  return operation.Begin(online_id, Gate::kSignedIn, [&](UserContext& user) {
    if (const Grant* grant = user.ValidGrant()) {
      const bool answered = kroYnManagerCoreRequestIsSetResult(operation.request_id);
      return operation.AnswerAtOnce(answered ? 0 : AttachGrant(operation.request_id, *grant));
    }
    const auto run = [&login = operation.login, user_id = user.user_id(),
                      token = RefreshTokenOf(user)](int32_t id) {
      return AnswerFromCache(login, user_id, id) ? 0
                                                 : kroYnManagerCoreUpdateAccessToken(id, &token);
    };
    return operation.Queue(user.user_id(), kAccessTokenCommand, run);
  });
}

int32_t BeginUpdateHulToken(const Operation& operation, const KroYnOnlineId& online_id) {
  return operation.Begin(online_id, Gate::kSignedIn, [&](UserContext& user) {
    return QueueTokenUpdate(operation.login,
                            {operation.request_id, user.user_id(), operation.callback}, user);
  });
}

int32_t BeginUpdateAccessTokenInternal(LoginSvc& login, int32_t user_id, RequestCallback callback) {
  return login.WithUser(user_id, Gate::kSignedInOrTemporarilyOut, [&](UserContext& user) {
    const int32_t id = kroYnManagerCoreCreateRequest();
    if (id < 0) return id;
    const int32_t result = QueueTokenUpdate(login, {id, user_id, callback, true}, user);
    if (result < 0) kroYnManagerCoreDeleteRequest(id);
    return result;
  });
}

int32_t EndGetHulToken(const Operation& operation, int32_t* outcome, KroYnAccessToken* token,
                       KroYnIdToken* id_token) {
  return operation.End(outcome, kroYnManagerCoreUpdateAccessTokenResult, token, id_token, nullptr,
                       nullptr, nullptr, nullptr, nullptr);
}

int32_t EndGetVariableAccountInfo(const Operation& operation, int32_t* outcome,
                                  KroYnVariableAccountInfo* info) {
  return operation.End(outcome, kroYnManagerCoreUpdateAccessTokenResult, nullptr, nullptr, nullptr,
                       info, nullptr, nullptr, nullptr);
}

int32_t EndGetParentalControlInfo(const Operation& operation, int32_t* outcome, int8_t* age,
                                  KroYnParentalControlInfo* info) {
  KroYnVariableAccountInfo variable = {};
  const int32_t result = operation.End(outcome, kroYnManagerCoreUpdateAccessTokenResult, nullptr,
                                       nullptr, nullptr, &variable, info, nullptr, nullptr);
  if (*outcome >= 0 && age != nullptr) *age = variable.age;
  return result;
}

int32_t BeginGetTicket(const Operation& operation, const KroYnOnlineId& online_id) {
  return operation.Begin(online_id, Gate::kSignedIn, [&](UserContext& user) {
    if (std::span<const char> ticket; user.data().GetTicket(ticket) == UserData::kValid) {
      kroYnManagerCoreRequestClearUsedFlag(operation.request_id);
      return operation.AnswerAtOnce(AttachTicket(operation.request_id, ticket));
    }
    const Grant* const grant = user.ValidGrant();
    const auto exchange =
        grant ? kroYnManagerCoreUpdateTicket : kroYnManagerCoreUpdateAccessTokenAndTicket;
    const KroYnAccessToken token = grant ? grant->access_token : RefreshTokenOf(user);
    return operation.Queue(user.user_id(), kTicketCommand,
                           [=](int32_t id) { return exchange(id, &token); });
  });
}

int32_t EndGetTicket(const Operation& operation, int32_t* outcome, uint32_t capacity, char* buffer,
                     uint32_t* size) {
  operation.End(outcome, ReadTicket, capacity, size, buffer);
  return operation.login.Delivered(0, LoginSvc::kAlways);
}

int32_t BeginGetWebAppToken(const Operation& operation, const KroYnOnlineId& online_id,
                            const char* redirect_uri, const char* scope) {
  const auto run = [uri = UriText(redirect_uri), scopes = ScopeText(scope)](int32_t id) {
    return kroYnManagerCoreGetAppAccessToken(id, &kNoSsoToken, uri.or_empty(), scopes.or_empty());
  };
  return operation.Begin(online_id, Gate::kSignedInOrTemporarilyOut, [&](UserContext& user) {
    return operation.Queue(user.user_id(), kPlainCommand, run);
  });
}

int32_t EndGetWebAppToken(const Operation& operation, int32_t* outcome, KroYnAccessToken* token,
                          KroYnIdToken* id_token) {
  return operation.End(outcome, kroYnManagerCoreGetAppAccessTokenGetResult, token, id_token);
}

int32_t QueueAuthorizationCode(const Operation& operation, int32_t user_id,
                               const KroYnClientId& client_id, const char* redirect_uri,
                               const char* scope) {
  KroYnSsoToken sso_token = kNoSsoToken;
  if (_kroYnManagerRequestIsLoginRequest(operation.request_id)) {
    const int32_t result = _kroYnManagerRequestGetSsoToken(operation.request_id, &sso_token);
    if (result < 0) return result;
  }
  const auto run = [=, uri = UriText(redirect_uri), scopes = ScopeText(scope)](int32_t id) {
    KroYnAuthorizationCode unused;
    return kroYnManagerCoreGetAuthorizationCode(id, &sso_token, &client_id, uri.or_empty(),
                                                scopes.or_null(), &unused);
  };
  return operation.Queue(user_id, kAuthorizationCodeCommand, run);
}

int32_t BeginGetAuthorizationCode(const Operation& operation, const KroYnOnlineId& online_id,
                                  const KroYnClientId& client_id, const char* redirect_uri,
                                  const char* scope) {
  const bool is_login = _kroYnManagerRequestIsLoginRequest(operation.request_id);
  return operation.Begin(online_id, is_login ? Gate::kAnybody : Gate::kSignedIn, [&](auto& user) {
    return QueueAuthorizationCode(operation, user.user_id(), client_id, redirect_uri, scope);
  });
}

int32_t EndGetAuthorizationCode(const Operation& operation, int32_t* outcome,
                                KroYnAuthorizationCode* code) {
  return operation.End(outcome, kroYnManagerCoreGetAuthorizationCodeGetResult, code);
}

int32_t BeginGetAuthorizationCodeRedirect(const Operation& operation,
                                          const KroYnOnlineId& online_id,
                                          const KroYnClientId& client_id, const char* redirect_uri,
                                          const char* scope, const char* state) {
  const auto run = [client_id, uri = UriText(redirect_uri), scopes = ScopeText(scope),
                    echo = Text<1024>(state)](int32_t id) {
    return kroYnManagerCoreGetAuthorizationCodeRedirect(
        id, &kNoSsoToken, &client_id, uri.or_empty(), scopes.or_null(), echo.or_null());
  };
  return operation.Begin(online_id, Gate::kSignedIn, [&](UserContext& user) {
    return operation.Queue(user.user_id(), kPlainCommand, run);
  });
}

int32_t EndGetAuthorizationCodeRedirect(const Operation& operation, int32_t* outcome,
                                        uint32_t capacity, char* location) {
  return operation.End(outcome, kroYnManagerCoreGetAuthorizationCodeRedirectGetResult, capacity,
                       location);
}

int32_t BeginGetGameTitleToken(const Operation& operation, const KroYnOnlineId& online_id,
                               const KroYnTitleId& title_id, int32_t number) {
  return operation.Begin(online_id, Gate::kSignedIn, [&](UserContext& user) {
    const auto run = [=, &login = operation.login, user_id = user.user_id(),
                      refresh_token = RefreshTokenOf(user)](int32_t id) {
      KroYnAccessToken token;
      const int32_t result = ObtainAccessToken(login, user_id, id, refresh_token, token);
      if (result < 0) return result;
      KroYnTitleToken unused;
      return kroYnManagerCoreGetTitleToken(id, &online_id, &title_id, number, &token, &unused);
    };
    return operation.Queue(user.user_id(), kPlainCommand, run);
  });
}

int32_t EndGetGameTitleToken(const Operation& operation, int32_t* outcome, KroYnTitleToken* token) {
  return operation.End(outcome, kroYnManagerCoreGetTitleTokenGetResult, token);
}

int32_t BeginCheckTitleSystemUpdate(const Operation& operation, const KroYnOnlineId* online_id,
                                    const char* title_id, bool as_error) {
  if (online_id == nullptr)
    return AnswerForNobody(
        operation, AttachResult<KroYnManagerCoreResultCheckSystemUpdate>(operation.request_id));
  const auto run = [title = Text<13>(title_id), as_error](int32_t id) {
    bool required;
    KroYnManagerSystemUpdateLevel level;
    return kroYnManagerCoreCheckSystemUpdate(id, KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_TITLE,
                                             title.or_empty(), as_error, &required, &level);
  };
  return operation.Begin(*online_id, Gate::kSignedIn, [&](UserContext& user) {
    return operation.Queue(user.user_id(), kSystemUpdateCommand, run);
  });
}

int32_t EndCheckTitleSystemUpdate(const Operation& operation, int32_t* outcome, bool* required,
                                  KroYnManagerSystemUpdateLevel* level) {
  return operation.End(outcome, kroYnManagerCoreCheckSystemUpdateGetResult, required, level);
}

int32_t BeginCheckTitlePatch(const Operation& operation, const KroYnOnlineId* online_id,
                             const char* title_id, const char* content_id, const char* version,
                             bool as_error) {
  if (online_id == nullptr)
    return AnswerForNobody(
        operation, AttachResult<KroYnManagerCoreResultCheckTitlePatch>(operation.request_id));
  const auto run = [title = Text<13>(title_id), content = Text<48>(content_id),
                    installed = Text<8>(version), as_error](int32_t id) {
    return kroYnManagerCoreCheckTitlePatch(id, title.or_empty(), content.or_empty(),
                                           installed.or_empty(), as_error, nullptr, nullptr);
  };
  return operation.Begin(*online_id, Gate::kSignedIn, [&](UserContext& user) {
    return operation.Queue(user.user_id(), kPlainCommand, run);
  });
}

int32_t EndCheckTitlePatch(const Operation& operation, int32_t* outcome, bool* has_patch,
                           bool* is_required) {
  return operation.End(outcome, kroYnManagerCoreCheckTitlePatchGetResult, has_patch, is_required);
}

int32_t BeginPfAuth(const Operation& operation, int32_t number) {
  const auto run = [number](int32_t id) { return kroYnManagerCorePfAuth(id, number); };
  return operation.login.Delivered(operation.Queue(kNoUser, kPlainCommand, run), LoginSvc::kAlways);
}

int32_t EndPfAuth(const Operation& operation, int32_t* outcome) {
  return operation.End(outcome, kroYnManagerCorePfAuthGetResult);
}

}  // namespace KroYnManager
