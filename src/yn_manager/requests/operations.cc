#include "yn_manager/requests/operations.h"

#include <utility>

#include "base/any_null.h"
#include "platform/log.h"
#include "yn_manager/requests/conversation.h"

using namespace KroYnManager;

namespace {

using Hold = RequestList::Hold;

// Does what all operations have in common. `work(Hold&)` runs without a lock.
int32_t Operate(int32_t request_id, bool arguments_valid, auto work) {
  Hold hold;
  if (const int32_t result = RequestList::Get().Take(request_id, hold); result < 0) return result;
  const int32_t code = arguments_valid ? work(hold) : KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return hold.With([&](Request& request) {
    request.code = code;
    return request.UnlessAborted(code);
  });
}

bool MarkUsed(const Hold& hold) {
  return hold.With([](Request& request) { return !std::exchange(request.used, true); });
}

// Runs an operation that leaves a result of its own. `fill(Conversation&, Result&)` fills the
// result, which nobody else sees until `fill` has returned.
template <typename Result>
int32_t FillOwn(const Hold& hold, auto fill) {
  std::unique_ptr<Result> result = NewResult<Result>();
  if (result == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  // If the request still had an answer from the cache, the getter would take it for this
  // operation's.
  const bool answered = hold.With([](Request& request) { return request.result != nullptr; });
  if (answered || !MarkUsed(hold)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  Conversation talk(hold, result->server_error);
  const int32_t code = fill(talk, *result);
  hold.With([&](Request& request) { request.Attach(code, std::move(result)); });
  return code;
}

// Runs an operation on a login request. It works on a copy of what the request has collected so
// far, and then stores the copy in the request.
template <typename Result>
int32_t FillLogin(const Hold& hold, auto fill) {
  const std::unique_ptr<Result> copy = NewResult<Result>();
  if (copy == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  const auto with_login_result = [&](auto work) {
    return hold.With([&](Request& request) {
      if (request.login_result() != nullptr) work(*request.login_result());
      return request.login_result() != nullptr;
    });
  };
  if (!with_login_result([&](auto& login) { copy->CopyFrom(login); })) {
    return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  }
  Conversation talk(hold, copy->server_error);
  const int32_t code = fill(talk, *copy);
  with_login_result([&](auto& login) { login.CopyFrom(*copy); });
  return code;
}

template <typename Result>
int32_t Produce(int32_t request_id, bool arguments_valid, auto fill) {
  return Operate(request_id, arguments_valid,
                 [&](const Hold& hold) { return FillOwn<Result>(hold, fill); });
}

template <typename Result>
int32_t ProduceOrCollect(int32_t request_id, bool arguments_valid, auto fill) {
  return Operate(request_id, arguments_valid, [&](const Hold& hold) {
    const bool is_login = hold.With([](Request& request) { return request.is_login_request; });
    return is_login ? FillLogin<Result>(hold, fill) : FillOwn<Result>(hold, fill);
  });
}

// Returns an item of a result. Compiles only if the result's type has that item.
template <typename Item>
Item& The(Carries<Item>& result) {
  return result.item;
}

int32_t Refresh(Conversation& talk, const KroYnAccessToken* refresh_token, Grant& grant) {
  Client client;
  int32_t result = SelectCoprocessorClient(client);
  if (result < 0) return result;
  if (refresh_token == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  if ((result = talk.RequireCurrentSystem()) < 0) return result;
  result = talk.GrantByRefreshToken(client, *refresh_token, grant);
  return result < 0 ? result : talk.GetUserInfo(grant);
}

// Gets a code for a single-sign-on token, and then the client's tokens for the code.
int32_t Redeem(Conversation& talk, const KroYnSsoToken* sso_token, const Client& client,
               const char* redirect_uri, const char* scope, Grant& grant,
               RefreshToken* refresh = nullptr) {
  KroYnAuthorizationCode code = {};
  const int32_t result = talk.Authorize({sso_token, client.id, redirect_uri, scope}, code);
  return result < 0 ? result : talk.GrantByCode(client, code, redirect_uri, grant, refresh);
}

int32_t SignInByToken(Conversation& talk, const KroYnSsoToken* sso_token, const Client& client,
                      Grant& grant) {
  int32_t result = talk.RequireCurrentSystem();
  if (result < 0) return result;
  result = Redeem(talk, sso_token, client, kConsoleRedirectUri, client.scopes, grant);
  return result < 0 ? result : talk.GetUserInfo(grant);
}

int32_t SignInByPassword(Conversation& talk, const KroYnLoginId& login_id,
                         const KroYnPassword& password, auto& out, uint64_t& account_id) {
  SsoToken& sso_token = The<SsoToken>(out);
  Client client;
  int32_t result = SelectSystemClient(client);
  if (result >= 0) result = talk.Authenticate(client, login_id, password, sso_token.value);
  if (result < 0) return result;
  sso_token.is_set = true;
  Grant& grant = The<Grant>(out);
  result = SignInByToken(talk, &sso_token.value, client, grant);
  if (result >= 0) account_id = grant.fixed.account_id;
  return result;
}

int32_t GetRefreshToken(Conversation& talk, const KroYnSsoToken* sso_token, RefreshToken& out) {
  Client client;
  RefreshToken token = {};
  Grant dropped;
  int32_t result = SelectCoprocessorClient(client);
  if (result < 0) return result;
  result = Redeem(talk, sso_token, client, kConsoleRedirectUri, client.scopes, dropped, &token);
  if (result < 0) return result;
  if (!token.is_set) {
    result = KRO_YN_MANAGER_ERROR_BAD_ANSWER;
    platform::Log("[YnMgrCore\t] _getRefreshToken() RefreshToken is not found (ret = 0x%08x)\n",
                  result);
    return result;
  }
  out = token;
  return 0;
}

int32_t FindForcedUpdate(Conversation& talk, KroYnManagerSystemUpdateLevel up_to,
                         const char* title_id, SystemUpdate& update) {
  for (const auto level :
       {KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_SIGNIN, KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_TITLE}) {
    if (level > up_to || update.required) break;
    const int32_t forced = talk.CheckSystemUpdate(level, title_id);
    if (forced < 0) return forced;
    if (forced) update = {true, level};
  }
  return 0;
}

}  // namespace

int32_t kroYnManagerCoreUpdateAccessToken(int32_t request_id,
                                          const KroYnAccessToken* refresh_token) {
  return Produce<KroYnManagerCoreResultUpdateAccessToken>(
      request_id, true,
      [&](Conversation& talk, auto& out) { return Refresh(talk, refresh_token, The<Grant>(out)); });
}

int32_t kroYnManagerCoreUpdateTicket(int32_t request_id, const KroYnAccessToken* access_token) {
  return Produce<KroYnManagerCoreResultUpdateTicket>(
      request_id, true, [&](Conversation& talk, auto& out) {
        return talk.GetTicket(access_token, The<Ticket>(out));
      });
}

int32_t kroYnManagerCoreUpdateAccessTokenAndTicket(int32_t request_id,
                                                   const KroYnAccessToken* refresh_token) {
  const auto fill = [&](Conversation& talk, auto& out) {
    Grant& grant = The<Grant>(out);
    const int32_t result = Refresh(talk, refresh_token, grant);
    return result < 0 ? result : talk.GetTicket(&grant.access_token, The<Ticket>(out));
  };
  return Produce<KroYnManagerCoreResultUpdateAccessTokenAndTicket>(request_id, true, fill);
}

int32_t kroYnManagerCoreBind(int32_t request_id, const KroYnBindingSessionId*,
                             const KroYnLoginId* login_id, const KroYnPassword* password,
                             uint64_t* account_id) {
  const auto fill = [&](Conversation& talk, auto& out) {
    return SignInByPassword(talk, *login_id, *password, out, *account_id);
  };
  return ProduceOrCollect<KroYnManagerCoreResultBind>(
      request_id, !base::AnyNull(login_id, password, account_id), fill);
}

int32_t kroYnManagerCoreValidateCredential(int32_t request_id, const KroYnLoginId* login_id,
                                           const KroYnPassword* password, uint64_t* account_id) {
  const auto fill = [&](Conversation& talk, auto& out) {
    const int32_t result = SignInByPassword(talk, *login_id, *password, out, *account_id);
    if (result < 0) return result;
    return GetRefreshToken(talk, &The<SsoToken>(out).value, The<RefreshToken>(out));
  };
  return ProduceOrCollect<KroYnManagerCoreResultValidateCredential>(
      request_id, !base::AnyNull(login_id, password, account_id), fill);
}

int32_t kroYnManagerCoreCheckSignin(int32_t request_id, const KroYnSsoToken* sso_token,
                                    bool with_refresh_token) {
  const auto fill = [&](Conversation& talk, auto& out) {
    Client client;
    int32_t result = SelectSystemClient(client);
    if (result >= 0) result = SignInByToken(talk, sso_token, client, The<Grant>(out));
    if (result < 0 || !with_refresh_token) return result;
    return GetRefreshToken(talk, sso_token, The<RefreshToken>(out));
  };
  return ProduceOrCollect<KroYnManagerCoreResultCheckSignin>(request_id, true, fill);
}

int32_t kroYnManagerCoreGetAuthorizationCode(int32_t request_id, const KroYnSsoToken* sso_token,
                                             const KroYnClientId* client_id,
                                             const char* redirect_uri, const char* scope,
                                             KroYnAuthorizationCode* unused) {
  const auto fill = [&](Conversation& talk, auto& out) {
    if (const int32_t result = talk.RequireCurrentSystem(); result < 0) return result;
    return talk.Authorize({sso_token, *client_id, redirect_uri, scope},
                          The<KroYnAuthorizationCode>(out));
  };
  return ProduceOrCollect<KroYnManagerCoreResultGetAuthorizationCode>(
      request_id, !base::AnyNull(client_id, unused), fill);
}

int32_t kroYnManagerCoreGetAuthorizationCodeRedirect(int32_t request_id,
                                                     const KroYnSsoToken* sso_token,
                                                     const KroYnClientId* client_id,
                                                     const char* redirect_uri, const char* scope,
                                                     const char* state) {
  const auto fill = [&](Conversation& talk, auto& out) {
    return talk.AuthorizeRedirect({sso_token, *client_id, redirect_uri, scope}, state,
                                  The<Location>(out));
  };
  return Produce<KroYnManagerCoreResultGetAuthorizationCodeRedirect>(
      request_id, !base::AnyNull(client_id, redirect_uri), fill);
}

int32_t kroYnManagerCoreGetAppAccessToken(int32_t request_id, const KroYnSsoToken* sso_token,
                                          const char* redirect_uri, const char* scope) {
  const auto fill = [&](Conversation& talk, auto& out) {
    Client client;
    int32_t result = SelectSystemClient(client);
    if (result >= 0) result = talk.RequireCurrentSystem();
    if (result < 0) return result;
    return Redeem(talk, sso_token, client, redirect_uri, scope, The<Grant>(out));
  };
  return Produce<KroYnManagerCoreResultGetAppAccessToken>(request_id, true, fill);
}

int32_t kroYnManagerCoreGetAppAccessTokenByClientId(int32_t request_id,
                                                    const KroYnSsoToken* sso_token,
                                                    const KroYnClientId* client_id,
                                                    const char* redirect_uri, const char* scope) {
  return Operate(request_id, true, [&](const Hold& hold) {
    KroYnManagerServerError dropped;
    Conversation talk(hold, dropped);
    Client client;
    Grant grant = {};
    int32_t result = FindClient(client_id, client);
    if (result >= 0) result = talk.RequireCurrentSystem();
    if (result < 0) return result;
    result = Redeem(talk, sso_token, client, redirect_uri, scope, grant);
    hold.With([&](Request& request) {
      if (result < 0 || request.login_result() == nullptr) return;
      Grant& collected = The<Grant>(*request.login_result());
      collected.access_token = grant.access_token;
      collected.id_token = grant.id_token;
    });
    return result;
  });
}

int32_t kroYnManagerCoreRefreshSsoToken(int32_t request_id, KroYnSsoToken* sso_token) {
  return Operate(request_id, true, [&](const Hold& hold) {
    Client client;
    if (const int32_t result = SelectSystemClient(client); result < 0) return result;
    if (!MarkUsed(hold)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    KroYnManagerServerError dropped;
    return Conversation(hold, dropped).RefreshSsoToken(client, sso_token);
  });
}

int32_t kroYnManagerCoreCheckSystemUpdate(int32_t request_id, KroYnManagerSystemUpdateLevel level,
                                          const char* title_id, bool as_error, bool* required,
                                          KroYnManagerSystemUpdateLevel* required_level) {
  const bool has_outputs = !base::AnyNull(required, required_level);
  const auto report = [&](const SystemUpdate& update) {
    *required = update.required;
    *required_level = update.level;
  };
  if (has_outputs) report({});
  const auto fill = [&](Conversation& talk, auto& out) {
    SystemUpdate& update = The<SystemUpdate>(out);
    const int32_t result = FindForcedUpdate(talk, level, title_id, update);
    report(update);
    if (!update.required || !as_error) return result;
    return update.level == level ? KRO_YN_MANAGER_ERROR_TITLE_SYSTEM_UPDATE_REQUIRED
                                 : KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED;
  };
  const bool is_level = level == KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_SIGNIN ||
                        level == KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_TITLE;
  return Produce<KroYnManagerCoreResultCheckSystemUpdate>(request_id, has_outputs && is_level,
                                                          fill);
}

int32_t kroYnManagerCoreCheckTitlePatch(int32_t request_id, const char*, const char*, const char*,
                                        bool, bool* first, bool* second) {
  return Produce<KroYnManagerCoreResultCheckTitlePatch>(request_id, true, [&](auto&, auto&) {
    if (first != nullptr) *first = false;
    if (second != nullptr) *second = false;
    return 0;
  });
}

int32_t kroYnManagerCorePfAuth(int32_t request_id, int32_t) {
  return Produce<KroYnManagerCoreResultPfAuth>(request_id, true, [](auto&, auto&) { return 0; });
}

int32_t kroYnManagerCoreValidateQrCodeSession(int32_t request_id, const KroYnQrCodeSession*,
                                              uint64_t*) {
  return Produce<KroYnManagerCoreResultValidateQrCodeSession>(
      request_id, true, [](auto&, auto&) { return KRO_YN_MANAGER_ERROR_BAD_ANSWER; });
}

int32_t kroYnManagerCoreGetTitleToken(int32_t, const KroYnOnlineId*, const KroYnTitleId*, int32_t,
                                      const KroYnAccessToken*, KroYnTitleToken*) {
  return 0;
}
