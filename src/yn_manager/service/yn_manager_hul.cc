#include "yn_manager/service/yn_manager_hul.h"

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <utility>

#include "platform/log.h"
#include "system/power_control/disk_hold.h"
#include "yn/ynext/util/settings.h"
#include "yn_manager/data/util.h"
#include "yn_manager/requests/client.h"
#include "yn_manager/requests/core.h"
#include "yn_manager/service/login_requests.h"
#include "yn_manager/service/manager.h"
#include "yn_manager/service/operations.h"
#include "yn_manager/service/yn_manager_int.h"

using namespace KroYnManager;

namespace {

using Pointers = std::initializer_list<const void*>;

// The frame of a query: `work(user)` under the lock, for the user whom `*key` names.
int32_t Ask(const auto* key, Pointers outputs, Gate gate, auto work,
            LoginSvc::Events events = LoginSvc::kOnSuccess) {
  return TheManager::With(outputs, [&](Manager& manager) {
    if (key == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    return manager.login.WithUser(*key, gate, work, events);
  });
}

// A query whose answer is `read(user)`.
int32_t Get(const auto* key, auto* out, auto read, LoginSvc::Events events = LoginSvc::kOnSuccess) {
  const auto copy = [&](UserContext& user) {
    *out = std::invoke(read, user);
    return 0;
  };
  return Ask(key, {out}, Gate::kAnybody, copy, events);
}

// A query whose answer is `read(account)`.
int32_t GetOfAccount(const auto* key, auto* out, auto read, Gate gate = Gate::kAnybody) {
  return Ask(key, {out}, gate, [&](UserContext& user) {
    if (user.data().account_id() == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT;
    *out = std::invoke(read, user.account());
    return 0;
  });
}

KroYnOnlineId OnlineIdOf(const KroYnFixedAccountInfo& account) { return account.yn_id.handle; }
const KroYnOnlineId* HandleOf(const KroYnId* id) { return id == nullptr ? nullptr : &id->handle; }
// For the calls to which "no user" is an invalid argument.
const int32_t* Valid(const int32_t& user_id) { return user_id == kNoUser ? nullptr : &user_id; }

int32_t GetParentalControl(UserContext& user, int8_t& age, KroYnParentalControlInfo& info) {
  if (const int32_t result = user.Pass(Gate::kSignedIn); result < 0) return result;
  const Grant* const grant = user.ValidGrant();
  if (grant == nullptr) return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
  age = grant->variable.age;
  info = grant->parental;
  return 0;
}

int32_t AddCallback(auto table, const auto& filter, auto callback, void* argument) {
  return TheManager::With({}, [&](Manager& manager) {
    return (manager.callbacks.*table).Add(filter, callback, argument);
  });
}

int32_t RemoveCallback(auto table, int32_t callback_id) {
  return TheManager::With(
      {}, [&](Manager& manager) { return (manager.callbacks.*table).Remove(callback_id); });
}

// The frame of a blocking call: `begin(operation)`, the wait, `end(operation, &outcome, outputs)`.
int32_t Block(int32_t request_id, Pointers pointers, auto begin, auto end, auto... outputs) {
  return TheManager::With(pointers, [&](Manager& manager) {
    return manager.requests.Call(
        request_id,
        [&](RequestCallback wake) {
          return begin(Operation{manager.login, request_id, wake});
        },
        [&](int32_t* outcome) {
          return end({manager.login, request_id}, outcome, outputs...);
        });
  });
}

// For a Begin that takes nothing but the online id, which the frame has not tested yet.
auto For(auto begin, const KroYnOnlineId* online_id) {
  return [=](const Operation& operation) { return begin(operation, *online_id); };
}

}  // namespace

int32_t kroYnManagerHulInit() {
  if (TheManager::Get() != nullptr)
    platform::Log("[%s\t] %s() Already initialized\n", kHulTag, __func__);
  return TheManager::Init([](Manager& manager) { return manager.Start(); });
}

int32_t kroYnManagerHulInitSyncUsers() {
  if (TheManager::Get() == nullptr)
    platform::Log("[%s\t] %s() Not initialized\n", kHulTag, __func__);
  return TheManager::With({}, [](Manager& manager) {
    const DiskHold disk(kDiskModule);
    return disk.held() ? manager.login.InitLocalUsers() : KRO_YN_MANAGER_ERROR_NO_DISK;
  });
}

int32_t kroYnManagerHulTerm() { return TheManager::Term(KRO_YN_MANAGER_ERROR_NOT_INITIALIZED); }

int32_t kroYnManagerHulUpdateLocalUserState() {
  return TheManager::With({}, [](Manager& manager) { return manager.login.DoSyncLocalUsersJob(); });
}

int32_t kroYnManagerHulGetUserNum(int32_t filter, int32_t* count) {
  return TheManager::With(
      {count}, [&](Manager& manager) { return manager.login.GetUserNum(filter, *count); });
}

int32_t kroYnManagerHulGetUserList(int32_t filter, KroYnManagerUserInfo* list, int32_t max,
                                   int32_t* count) {
  return TheManager::With({list, count}, [&](Manager& manager) {
    if (max <= 0) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    return manager.login.GetUserList(filter, {list, static_cast<size_t>(max)}, *count);
  });
}

int32_t kroYnManagerHulGetUserInfo(const KroYnOnlineId* online_id, KroYnManagerUserInfo* info) {
  return Get(online_id, info, Describe);
}

int32_t kroYnManagerHulGetUserState(const KroYnOnlineId* online_id, KroYnActiveSigninState* state) {
  return Get(online_id, state, &UserContext::GetActiveSigninState);
}

int32_t kroYnManagerHulGetSigninState(int32_t user_id, KroYnSigninState* state) {
  return Get(&user_id, state, &UserContext::GetSigninState, LoginSvc::kAlways);
}

int32_t kroYnManagerHulGetActiveSigninState(int32_t user_id, KroYnActiveSigninState* state) {
  return Get(&user_id, state, &UserContext::GetActiveSigninState, LoginSvc::kAlways);
}

int32_t kroYnManagerHulCheckYnState(const KroYnOnlineId* online_id, int32_t flags) {
  return Ask(online_id, {}, Gate::kAnybody,
             [&](UserContext& user) { return user.CheckYnState(flags); });
}

int32_t kroYnManagerHulSignout(int32_t user_id) {
  const auto sign_out = [](UserContext& user) {
    user.Signout();
    return 0;
  };
  return Ask(&user_id, {}, Gate::kAnybody, sign_out, LoginSvc::kAlways);
}

int32_t kroYnManagerHulOnlineId2UserId(const KroYnOnlineId* online_id, int32_t* user_id) {
  return Get(online_id, user_id, &UserContext::user_id);
}

int32_t kroYnManagerHulYnId2UserId(const KroYnId* yn_id, int32_t* user_id) {
  return Get(HandleOf(yn_id), user_id, &UserContext::user_id);
}

int32_t kroYnManagerHulAccountId2UserId(const uint64_t* account_id, int32_t* user_id) {
  return Get(account_id, user_id, &UserContext::user_id, LoginSvc::kAlways);
}

int32_t kroYnManagerHulMAccountId2UserId(const KroYnMAccountId* m_account_id, int32_t* user_id) {
  return Get(m_account_id, user_id, &UserContext::user_id, LoginSvc::kAlways);
}

int32_t kroYnManagerHulOnlineId2YnId(const KroYnOnlineId* online_id, KroYnId* yn_id) {
  if (online_id == nullptr || yn_id == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return GetOfAccount(online_id, yn_id, &KroYnFixedAccountInfo::yn_id);
}

int32_t kroYnManagerHulGetOnlineId(int32_t user_id, KroYnOnlineId* online_id) {
  return GetOfAccount(&user_id, online_id, OnlineIdOf, Gate::kSignedIn);
}

int32_t kroYnManagerHulGetOnlineIdInternal(int32_t user_id, KroYnOnlineId* online_id) {
  return GetOfAccount(&user_id, online_id, OnlineIdOf);
}

int32_t kroYnManagerHulGetYnId(int32_t user_id, KroYnId* yn_id) {
  return GetOfAccount(&user_id, yn_id, &KroYnFixedAccountInfo::yn_id, Gate::kSignedIn);
}

int32_t kroYnManagerHulGetYnIdInternal(int32_t user_id, KroYnId* yn_id) {
  return GetOfAccount(&user_id, yn_id, &KroYnFixedAccountInfo::yn_id);
}

int32_t kroYnManagerHulGetAccountId(const KroYnOnlineId* online_id, uint64_t* account_id) {
  return Get(online_id, account_id, [](UserContext& user) { return user.data().account_id(); });
}

int32_t kroYnManagerHulGetMAccountId(const KroYnOnlineId* online_id,
                                     KroYnMAccountId* m_account_id) {
  return Ask(online_id, {m_account_id}, Gate::kAnybody, [&](UserContext& user) {
    if (user.account().m_account_id.text[0] == '\0') return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
    *m_account_id = user.account().m_account_id;
    return 0;
  });
}

int32_t kroYnManagerHulGetAccountCountry(const KroYnOnlineId* online_id,
                                         KroYnCountryCode* country) {
  return Ask(online_id, {}, Gate::kAnybody, [&](UserContext& user) {
    if (!user.data().has_account_data()) return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
    if (country != nullptr) *country = user.account().country;
    return 0;
  });
}

int32_t kroYnManagerHulGetAccountDateOfBirth(const KroYnOnlineId* online_id, KroYnDate* date) {
  return GetOfAccount(online_id, date, &KroYnFixedAccountInfo::date_of_birth);
}

int32_t kroYnManagerHulIsSubAccount(const KroYnOnlineId* online_id, uint8_t* is_sub_account) {
  return GetOfAccount(online_id, is_sub_account, &KroYnFixedAccountInfo::is_sub_account);
}

int32_t kroYnManagerHulIsSubAccountByUserId(int32_t user_id, uint8_t* is_sub_account) {
  return GetOfAccount(Valid(user_id), is_sub_account, &KroYnFixedAccountInfo::is_sub_account);
}

int32_t kroYnManagerHulGetYnEnv(KroYnManagerYnEnv* environment) {
  return TheManager::With({environment}, [&](Manager&) {
    *environment = {};
    return kroYnUtilGetEnv(environment->name);
  });
}

int32_t kroYnManagerHulGetAccountYnEnv(int32_t user_id, KroYnManagerYnEnv* environment) {
  return Ask(&user_id, {environment}, Gate::kAnybody,
             [&](UserContext& user) { return user.data().GetYnEnv(*environment); });
}

int32_t kroYnManagerHulAddSigninStateCallback(int32_t user_id, KroYnSigninStateCallback callback,
                                              void* argument) {
  return AddCallback(&HulCbMgr::signin_state, ByUserId{user_id}, callback, argument);
}

int32_t kroYnManagerHulAddActiveSigninStateCallback(int32_t user_id,
                                                    KroYnActiveSigninStateCallback callback,
                                                    void* argument) {
  return AddCallback(&HulCbMgr::active_signin_state, ByUserId{user_id}, callback, argument);
}

int32_t kroYnManagerHulAddUserStateCallback(const KroYnOnlineId* online_id,
                                            KroYnUserStateCallback callback, void* argument) {
  return AddCallback(&HulCbMgr::user_state, online_id ? ByOnlineId{*online_id} : ByOnlineId{},
                     callback, argument);
}

int32_t kroYnManagerHulAddBeforeSignoutCallback(int32_t user_id,
                                                KroYnBeforeSignoutCallback callback,
                                                void* argument) {
  return AddCallback(&HulCbMgr::before_signout, ByUserId{user_id}, callback, argument);
}

int32_t kroYnManagerHulRemoveSigninStateCallback(int32_t callback_id) {
  return RemoveCallback(&HulCbMgr::signin_state, callback_id);
}

int32_t kroYnManagerHulRemoveActiveSigninStateCallback(int32_t callback_id) {
  return RemoveCallback(&HulCbMgr::active_signin_state, callback_id);
}

int32_t kroYnManagerHulRemoveUserStateCallback(int32_t callback_id) {
  return RemoveCallback(&HulCbMgr::user_state, callback_id);
}

int32_t kroYnManagerHulRemoveBeforeSignoutCallback(int32_t callback_id) {
  return RemoveCallback(&HulCbMgr::before_signout, callback_id);
}

int32_t kroYnManagerHulGetHulTokenNB(const KroYnOnlineId* online_id, KroYnAccessToken* token,
                                     KroYnIdToken* id_token) {
  return Ask(online_id, {token, id_token}, Gate::kTokenCached, [&](UserContext& user) {
    *token = user.data().grant().access_token;
    *id_token = user.data().grant().id_token;
    return 0;
  });
}

int32_t kroYnManagerHulGetTicketNB(const KroYnId* yn_id, char* buffer, uint32_t* size) {
  return Ask(HandleOf(yn_id), {size}, Gate::kTokenCached, [&](UserContext& user) {
    std::span<const char> ticket;
    if (user.data().GetTicket(ticket) != UserData::kValid) return KRO_YN_MANAGER_ERROR_NOT_CACHED;
    const uint32_t capacity = std::exchange(*size, ticket.size());
    if (buffer == nullptr) return 0;
    if (capacity < ticket.size()) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
    std::ranges::copy(ticket, buffer);
    return 0;
  });
}

int32_t kroYnManagerHulGetParentalControlInfoNB(const KroYnOnlineId* online_id, int8_t* age,
                                                KroYnParentalControlInfo* info) {
  return Ask(online_id, {age, info}, Gate::kAnybody,
             [&](UserContext& user) { return GetParentalControl(user, *age, *info); });
}

int32_t kroYnManagerHulGetParentalControlFlag(const KroYnOnlineId* online_id,
                                              KroYnParentalControlInfo* info) {
  return Ask(online_id, {info}, Gate::kAnybody, [&](UserContext& user) {
    if (int8_t age; user.account().is_sub_account) return GetParentalControl(user, age, *info);
    *info = {};
    return 0;
  });
}

int32_t kroYnManagerHulCreateRequest() {
  return TheManager::With({}, [](Manager& manager) { return manager.requests.CreateRequest(); });
}

int32_t kroYnManagerHulDeleteRequest(int32_t request_id) {
  return TheManager::With(
      {}, [&](Manager& manager) { return manager.requests.DeleteRequest(request_id); });
}

int32_t kroYnManagerHulAbortRequest(int32_t request_id) {
  return TheManager::With(
      {}, [&](Manager& manager) { return manager.requests.AbortRequest(request_id); });
}

int32_t kroYnManagerHulGetServerError(int32_t request_id, KroYnManagerServerError* error) {
  return kroYnManagerCoreGetServerError(request_id, error);
}

int32_t kroYnManagerHulClearUsedFlag(int32_t request_id) {
  return kroYnManagerCoreRequestClearUsedFlag(request_id);
}

int32_t kroYnManagerHulSetTimeout(int32_t request_id, int32_t resolve_retries,
                                  uint32_t resolve_timeout, uint32_t connect_timeout,
                                  uint32_t send_timeout, uint32_t receive_timeout) {
  return kroYnManagerCoreSetTimeout(request_id, resolve_retries, resolve_timeout, connect_timeout,
                                    send_timeout, receive_timeout);
}

int32_t kroYnManagerHulGetHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                   KroYnAccessToken* token, KroYnIdToken* id_token) {
  return Block(request_id, {online_id, token, id_token}, For(BeginGetHulToken, online_id),
               EndGetHulToken, token, id_token);
}

int32_t kroYnManagerHulUpdateHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token) {
  return Block(request_id, {online_id, token, id_token}, For(BeginUpdateHulToken, online_id),
               EndUpdateHulToken, token, id_token);
}

int32_t kroYnManagerHulGetWebAppToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token) {
  const auto begin = [&](const Operation& operation) {
    char scopes[KRO_YN_MANAGER_SCOPE_LIST_SIZE];
    kroYnManagerUtilGetHulScopeList(scopes, sizeof(scopes));
    return BeginGetWebAppToken(operation, *online_id, kConsoleRedirectUri, scopes);
  };
  return Block(request_id, {online_id, token, id_token}, begin, EndGetWebAppToken, token, id_token);
}

int32_t kroYnManagerHulGetTicket(int32_t request_id, const KroYnId* yn_id, char* buffer,
                                 uint32_t* size) {
  const uint32_t capacity = buffer == nullptr || size == nullptr ? 0 : *size;
  return Block(request_id, {yn_id, size}, For(BeginGetTicket, HandleOf(yn_id)), EndGetTicket,
               capacity, capacity == 0 ? nullptr : buffer, size);
}

int32_t kroYnManagerHulGetAuthorizationCode(int32_t request_id, const KroYnOnlineId* online_id,
                                            const KroYnClientId* client_id,
                                            const char* redirect_uri, const char* scope,
                                            KroYnAuthorizationCode* code) {
  const auto begin = [&](const Operation& operation) {
    return BeginGetAuthorizationCode(operation, *online_id, *client_id, redirect_uri, scope);
  };
  return Block(request_id, {online_id, client_id, redirect_uri, code}, begin,
               EndGetAuthorizationCode, code);
}

int32_t kroYnManagerHulGetAccountLanguage(int32_t request_id, const KroYnOnlineId* online_id,
                                          KroYnLanguageCode* language) {
  KroYnVariableAccountInfo info = {};
  const int32_t result =
      Block(request_id, {online_id, language}, For(BeginGetVariableAccountInfo, online_id),
            EndGetVariableAccountInfo, &info);
  if (result == 0) *language = info.language;
  return result;
}

int32_t kroYnManagerHulGetParentalControlInfo(int32_t request_id, const KroYnOnlineId* online_id,
                                              int8_t* age, KroYnParentalControlInfo* info) {
  return Block(request_id, {online_id, age, info}, For(BeginGetParentalControlInfo, online_id),
               EndGetParentalControlInfo, age, info);
}

int32_t kroYnManagerHulValidateQrCodeSession(int32_t request_id, int32_t user_id,
                                             const KroYnQrCodeSession* session) {
  const auto begin = [&](const Operation& operation) {
    return BeginValidateQrCodeSession(operation, user_id, *session);
  };
  return Block(request_id, {Valid(user_id), session}, begin, EndValidateQrCodeSession);
}

int32_t _kroYnManagerIntSetContentRestriction(int8_t, int32_t count,
                                              const KroYnAgeRestriction* list) {
  return TheManager::With({}, [&](Manager& manager) {
    if (count < 0 || (count > 0 && list == nullptr)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    manager.SetContentRestriction({list, static_cast<size_t>(count)});
    return 0;
  });
}
