#include "yn_manager/service/yn_manager_hul.h"

#include <cstring>
#include <functional>
#include <initializer_list>
#include <optional>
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

// A UserCall that first checks that the manager runs and that no pointer is null.
class [[nodiscard]] UserQuery {
 public:
  UserQuery(const auto* key, Pointers outputs, Gate gate = Gate::kAnybody,
            LoginSvc::Events events = LoginSvc::kUnlessRefused)
      : manager_(outputs) {
    if (manager_ && key != nullptr) user_.emplace(manager_->login, *key, gate, events);
  }

  explicit operator bool() const { return error() == 0; }
  int32_t error() const {
    if (!manager_) return manager_.error();
    return user_ ? user_->error() : KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  }
  UserContext& operator*() const { return **user_; }
  UserContext* operator->() const { return &**user_; }

 private:
  const TheManager::Call manager_;
  std::optional<UserCall> user_;
};

// Answers a query with `read(user)`.
int32_t Get(const auto* key, auto* out, auto read,
            LoginSvc::Events events = LoginSvc::kUnlessRefused) {
  const UserQuery user(key, {out}, Gate::kAnybody, events);
  if (user) *out = std::invoke(read, *user);
  return user.error();
}

// Answers a query with `read(account)`.
int32_t GetOfAccount(const auto* key, auto* out, auto read, Gate gate = Gate::kAnybody) {
  const UserQuery user(key, {out}, gate);
  if (!user) return user.error();
  if (user->data().account_id() == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT;
  *out = std::invoke(read, user->account());
  return 0;
}

KroYnOnlineId OnlineIdOf(const KroYnFixedAccountInfo& account) { return account.yn_id.handle; }
const KroYnOnlineId* HandleOf(const KroYnId* id) { return id == nullptr ? nullptr : &id->handle; }
// Returns null for "no user", so that a call refuses it as an invalid argument.
const int32_t* Valid(const int32_t& user_id) { return user_id == kNoUser ? nullptr : &user_id; }

int32_t GetParentalControl(UserContext& user, int8_t& age, KroYnParentalControlInfo& info) {
  if (const int32_t result = user.Pass(Gate::kSignedIn); result < 0) return result;
  const Grant* const grant = user.ValidGrant();
  if (grant == nullptr) return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
  age = grant->variable.age;
  info = grant->parental;
  return 0;
}

// Copies a ticket. `*size` is the buffer's size before the call and the ticket's after it. If
// `buffer` is null, only the size is stored.
int32_t CopyTicket(const Ticket& ticket, char* buffer, uint32_t* size) {
  const uint32_t capacity = std::exchange(*size, ticket.size);
  if (buffer == nullptr) return 0;
  if (capacity < ticket.size) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  memcpy(buffer, ticket.bytes, ticket.size);
  return 0;
}

int32_t AddCallback(auto table, const auto& filter, auto callback, void* argument) {
  const TheManager::Call manager;
  return manager ? (manager->callbacks.*table).Add(filter, callback, argument) : manager.error();
}

int32_t RemoveCallback(auto table, int32_t callback_id) {
  const TheManager::Call manager;
  return manager ? (manager->callbacks.*table).Remove(callback_id) : manager.error();
}

// Makes a blocking call: it calls `begin(operation)`, waits for the operation, and calls
// `end(operation, &outcome, output)`.
int32_t Block(int32_t request_id, Pointers pointers, auto begin, auto end, auto*... output) {
  const TheManager::Call manager(pointers);
  if (!manager) return manager.error();
  const BlockingCall call(manager->requests, request_id);
  if (!call) return call.error();
  const Operation operation = {manager->login, request_id, call.callback()};
  if (const int32_t result = begin(operation); result < 0) return result;
  call.Wait();
  int32_t outcome = 0;
  const int32_t result = end(operation, &outcome, output...);
  return result < 0 ? result : outcome;
}

// Binds the online id to a Begin that needs nothing else. The pointer is dereferenced only in the
// call, after Block has checked that it isn't null.
auto For(auto begin, const KroYnOnlineId* online_id) {
  return [=](const Operation& operation) { return begin(operation, *online_id); };
}

// Makes a blocking call, and copies the tokens out of the grant that it gets.
int32_t GetTokens(int32_t request_id, const KroYnOnlineId* online_id, auto begin, auto end,
                  KroYnAccessToken* token, KroYnIdToken* id_token) {
  Grant grant;
  const int32_t result = Block(request_id, {online_id, token, id_token}, begin, end, &grant);
  if (result < 0) return result;
  *token = grant.access_token;
  *id_token = grant.id_token;
  return result;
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
  const TheManager::Call manager;
  return manager ? manager->login.DoSyncLocalUsersJob() : manager.error();
}

int32_t kroYnManagerHulGetUserNum(int32_t filter, int32_t* count) {
  const TheManager::Call manager({count});
  return manager ? manager->login.GetUserNum(filter, *count) : manager.error();
}

int32_t kroYnManagerHulGetUserList(int32_t filter, KroYnManagerUserInfo* list, int32_t max,
                                   int32_t* count) {
  const TheManager::Call manager({list, count});
  if (!manager) return manager.error();
  if (max <= 0) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return manager->login.GetUserList(filter, {list, static_cast<size_t>(max)}, *count);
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
  const UserQuery user(online_id, {});
  return user ? user->CheckYnState(flags) : user.error();
}

int32_t kroYnManagerHulSignout(int32_t user_id) {
  const UserQuery user(&user_id, {}, Gate::kAnybody, LoginSvc::kAlways);
  if (user) user->Signout();
  return user.error();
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
  const UserQuery user(online_id, {m_account_id});
  if (!user) return user.error();
  if (user->account().m_account_id.text[0] == '\0') return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
  *m_account_id = user->account().m_account_id;
  return 0;
}

int32_t kroYnManagerHulGetAccountCountry(const KroYnOnlineId* online_id,
                                         KroYnCountryCode* country) {
  const UserQuery user(online_id, {});
  if (!user) return user.error();
  if (!user->data().has_account_data()) return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
  if (country != nullptr) *country = user->account().country;
  return 0;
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
  const TheManager::Call manager({environment});
  if (!manager) return manager.error();
  *environment = {};
  return kroYnUtilGetEnv(environment->name);
}

int32_t kroYnManagerHulGetAccountYnEnv(int32_t user_id, KroYnManagerYnEnv* environment) {
  const UserQuery user(&user_id, {environment});
  return user ? user->data().GetYnEnv(*environment) : user.error();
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
  const UserQuery user(online_id, {token, id_token}, Gate::kTokenCached);
  if (!user) return user.error();
  *token = user->data().grant().access_token;
  *id_token = user->data().grant().id_token;
  return 0;
}

int32_t kroYnManagerHulReportHulToken(const char* token, KroYnManagerTokenVerdict verdict) {
  const TheManager::Call manager({token});
  if (manager) manager->login.ReportAccessToken(token, verdict);
  return manager.error();
}

int32_t kroYnManagerHulGetTicketNB(const KroYnId* yn_id, char* buffer, uint32_t* size) {
  const UserQuery user(HandleOf(yn_id), {size}, Gate::kTokenCached);
  if (!user) return user.error();
  const Ticket* const ticket = user->data().GetTicket();
  return ticket ? CopyTicket(*ticket, buffer, size) : KRO_YN_MANAGER_ERROR_NOT_CACHED;
}

int32_t kroYnManagerHulGetParentalControlInfoNB(const KroYnOnlineId* online_id, int8_t* age,
                                                KroYnParentalControlInfo* info) {
  const UserQuery user(online_id, {age, info});
  return user ? GetParentalControl(*user, *age, *info) : user.error();
}

int32_t kroYnManagerHulGetParentalControlFlag(const KroYnOnlineId* online_id,
                                              KroYnParentalControlInfo* info) {
  const UserQuery user(online_id, {info});
  if (!user) return user.error();
  if (user->account().is_sub_account) {
    int8_t age;
    return GetParentalControl(*user, age, *info);
  }
  *info = {};
  return 0;
}

int32_t kroYnManagerHulCreateRequest() {
  const TheManager::Call manager;
  return manager ? manager->requests.CreateRequest() : manager.error();
}

int32_t kroYnManagerHulDeleteRequest(int32_t request_id) {
  const TheManager::Call manager;
  return manager ? manager->requests.DeleteRequest(request_id) : manager.error();
}

int32_t kroYnManagerHulAbortRequest(int32_t request_id) {
  const TheManager::Call manager;
  return manager ? manager->requests.AbortRequest(request_id) : manager.error();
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
  return GetTokens(request_id, online_id, For(BeginGetHulToken, online_id), EndGetHulToken, token,
                   id_token);
}

int32_t kroYnManagerHulUpdateHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token) {
  return GetTokens(request_id, online_id, For(BeginUpdateHulToken, online_id), EndUpdateHulToken,
                   token, id_token);
}

int32_t kroYnManagerHulGetWebAppToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token) {
  const auto begin = [&](const Operation& operation) {
    char scopes[KRO_YN_MANAGER_SCOPE_LIST_SIZE];
    kroYnManagerUtilGetHulScopeList(scopes, sizeof(scopes));
    return BeginGetWebAppToken(operation, *online_id, kConsoleRedirectUri, scopes);
  };
  return GetTokens(request_id, online_id, begin, EndGetWebAppToken, token, id_token);
}

int32_t kroYnManagerHulGetTicket(int32_t request_id, const KroYnId* yn_id, char* buffer,
                                 uint32_t* size) {
  Ticket ticket;
  const int32_t result =
      Block(request_id, {yn_id, size}, For(BeginGetTicket, HandleOf(yn_id)), EndGetTicket, &ticket);
  return result < 0 ? result : CopyTicket(ticket, *size == 0 ? nullptr : buffer, size);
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
  Grant grant;
  const int32_t result =
      Block(request_id, {online_id, language}, For(BeginGetVariableAccountInfo, online_id),
            EndGetVariableAccountInfo, &grant);
  if (result >= 0) *language = grant.variable.language;
  return result;
}

int32_t kroYnManagerHulGetParentalControlInfo(int32_t request_id, const KroYnOnlineId* online_id,
                                              int8_t* age, KroYnParentalControlInfo* info) {
  Grant grant;
  const int32_t result =
      Block(request_id, {online_id, age, info}, For(BeginGetParentalControlInfo, online_id),
            EndGetParentalControlInfo, &grant);
  if (result < 0) return result;
  *age = grant.variable.age;
  *info = grant.parental;
  return result;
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
    return manager.SetContentRestriction({list, static_cast<size_t>(count)});
  });
}
