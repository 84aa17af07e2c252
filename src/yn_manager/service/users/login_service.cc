#include "yn_manager/service/users/login_service.h"

#include <algorithm>
#include <cstring>

#include "base/scope_exit.h"
#include "common_lib/frame/no_memory.h"
#include "platform/log.h"
#include "system/kernel/error.h"
#include "system/power_control/disk_hold.h"
#include "system/user_service/user_service.h"
#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

UserContext* FindIf(auto& users, auto matches) {
  const auto found = std::ranges::find_if(users, matches);
  return found == users.end() ? nullptr : &*found;
}

bool HasAccount(UserContext& user) { return user.data().account_id() != 0; }

bool PassesFilter(UserContext& user, int32_t filter) {
  constexpr int32_t kBitOfState[] = {0, KRO_YN_MANAGER_FILTER_NOT_SIGNED_UP,
                                     KRO_YN_MANAGER_FILTER_SIGNED_OUT, KRO_YN_MANAGER_FILTER_ACTIVE,
                                     KRO_YN_MANAGER_FILTER_BACKGROUND};
  const int32_t logged_in = user.logged_in() ? KRO_YN_MANAGER_FILTER_LOGGED_IN : 0;
  return (filter & (kBitOfState[user.GetActiveSigninState()] | logged_in)) != 0;
}

}  // namespace

KroYnManagerUserInfo Describe(UserContext& user) {
  KroYnManagerUserInfo info = {};
  info.yn_id = user.account().yn_id;
  info.account_id = user.data().account_id();
  info.state = user.GetActiveSigninState();
  info.user_id = user.user_id();
  return info;
}

int32_t LoginSvc::Start() {
  return kroKernelError(retry_thread_.Start("KroYnMgrRetry", [this] { TryAgain(); }));
}

int32_t LoginSvc::InitLocalUsers() {
  if (has_local_users_.exchange(true)) {
    platform::Log("[YnMgrLoginSvc\t] %s() Already initialized local user\n", __func__);
    return KRO_YN_MANAGER_ERROR_ALREADY_INITIALIZED;
  }
  return std::max(SyncWithUserService(), 0);
}

int32_t LoginSvc::SyncLocalUsers() {
  return has_local_users_ ? SyncWithUserService() : KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
}

int32_t LoginSvc::DoSyncLocalUsersJob() {
  // The command is allocated from the manager's heap. LoginSvc::Term takes this lock before the
  // heap is destroyed, so the command is queued before that or not at all.
  base::Lock hold(mutex_);
  if (has_ended_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  if (!has_local_users_) return 0;
  return Queue({next_internal_id_++, kNoUser, {}}, kPlainCommand,
               [this] { return SyncLocalUsers(); });
}

int32_t LoginSvc::AddUser(int32_t user_id) {
  base::Lock hold(mutex_);
  return Find(user_id) == nullptr ? Add(user_id) : 0;
}

void LoginSvc::Term() {
  {
    base::Lock hold(mutex_);
    has_ended_ = true;
    users_.clear();
    retry_changed_.NotifyAll();
  }
  retry_thread_.Join();
}

int32_t LoginSvc::GetUserNum(int32_t filter, int32_t& count) {
  base::ScopeExit deliver([this] { callbacks_.NotifyEvents(); });
  base::Lock hold(mutex_);
  count = std::ranges::count_if(users_, [&](auto& user) { return PassesFilter(user, filter); });
  return 0;
}

int32_t LoginSvc::GetUserList(int32_t filter, std::span<KroYnManagerUserInfo> list,
                              int32_t& count) {
  base::ScopeExit deliver([this] { callbacks_.NotifyEvents(); });
  base::Lock hold(mutex_);
  auto next = list.begin();
  for (UserContext& user : users_) {
    if (next == list.end()) break;
    if (!PassesFilter(user, filter)) continue;
    KroYnManagerUserInfo& info = *next++ = Describe(user);
    info.logged_in = user.logged_in();
    if (info.state < KRO_YN_ACTIVE_SIGNIN_STATE_ACTIVE) {
      info.yn_id = {};
      info.account_id = 0;
    }
  }
  count = next - list.begin();
  return 0;
}

int32_t LoginSvc::IsTemporarySignout(int32_t user_id, bool& is_temporary) {
  const UserCall user(*this, user_id, Gate::kAnybody, kAlways);
  if (user) is_temporary = user->temporarily_signed_out();
  return user.error();
}

int32_t LoginSvc::TemporarySignout(int32_t user_id) {
  const UserCall user(*this, user_id, Gate::kAnybody, kAlways);
  if (user) user->TemporarySignout();
  return user.error();
}

int32_t LoginSvc::CheckSigninNB(const KroYnOnlineId& online_id) {
  const int32_t result = UserCall(*this, online_id, Gate::kTokenCached).error();
  return result == KRO_YN_MANAGER_ERROR_NOT_CACHED ? KRO_YN_MANAGER_ERROR_NOT_AVAILABLE : result;
}

bool LoginSvc::IsValidRefreshToken(int32_t user_id) {
  return UserCall(*this, user_id, Gate::kSignedInOrTemporarilyOut).error() == 0;
}

int32_t LoginSvc::GetLastAccountLanguage(const KroYnOnlineId& online_id,
                                         KroYnLanguageCode& language) {
  const UserCall user(*this, online_id);
  if (user) language = user->data().last_account_language();
  return user.error();
}

int32_t LoginSvc::GetAuthServerErrorFlag(const KroYnOnlineId& online_id, uint32_t& flag) {
  flag = 0;
  const UserCall user(*this, online_id);
  return user ? KRO_YN_MANAGER_ERROR_NOT_AVAILABLE : user.error();
}

int32_t LoginSvc::ClearParentalControlInfo(const KroYnOnlineId& online_id) {
  const UserCall user(*this, online_id, Gate::kSignedIn);
  if (user) user->data().DestroyAccessTokenAndTicket();
  return user.error();
}

int32_t LoginSvc::ClearParentalControlInfoSubAccount() {
  base::ScopeExit deliver([this] { callbacks_.NotifyEvents(); });
  base::Lock hold(mutex_);
  for (UserContext& user : users_) {
    if (user.account().is_sub_account && user.Pass(Gate::kSignedIn) == 0) {
      user.data().DestroyAccessTokenAndTicket();
    }
  }
  return 0;
}

int32_t LoginSvc::CreateRequest() { return kroYnManagerCoreCreateRequest(); }

void LoginSvc::ReportAccessToken(std::string_view token, KroYnManagerTokenVerdict verdict) {
  base::Lock hold(mutex_);
  for (UserContext& user : users_) {
    const Grant* const grant = user.ValidGrant();
    if (grant != nullptr && grant->access_token.text == token) user.ReportToken(verdict);
  }
}

UserContext* LoginSvc::Find(int32_t user_id) {
  return FindIf(users_, [&](UserContext& user) { return user.user_id() == user_id; });
}

UserContext* LoginSvc::Find(const KroYnOnlineId& online_id) {
  return FindIf(users_, [&](UserContext& user) {
    return kroYnCmpOnlineId(&user.account().yn_id.handle, &online_id) == 0 && HasAccount(user) &&
           user.data().CheckYnEnv() == 0;
  });
}

UserContext* LoginSvc::Find(uint64_t account_id) {
  return FindIf(users_,
                [&](UserContext& user) { return user.data().CheckAccountId(account_id) == 0; });
}

UserContext* LoginSvc::Find(const KroYnMAccountId& m_account_id) {
  return FindIf(users_, [&](UserContext& user) {
    return HasAccount(user) && strncmp(user.account().m_account_id.text, m_account_id.text,
                                       sizeof(m_account_id.text) - 1) == 0;
  });
}

int32_t LoginSvc::Add(int32_t user_id) {
  if (user_id == kNoUser) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  if (has_ended_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  std::pmr::list<UserContext> added(Memory());
  const int32_t result = frame::OrNoMemory(KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY, [&] {
    return added.emplace_back(user_id, callbacks_).Init();
  });
  if (result >= 0) users_.splice(users_.end(), added);
  return result;
}

// Returns the result of the last user who was added or removed. The next call tries again to add a
// user who could not be added.
int32_t LoginSvc::SyncWithUserService() {
  base::ScopeExit deliver([this] { callbacks_.NotifyEvents(); });
  KroUserServiceRegisteredUserIdList registered;
  int32_t result = kroUserServiceGetRegisteredUserIdList(&registered);
  base::Lock hold(mutex_);
  if (result < 0) {
    PlanNextSync(false);
    return result;
  }
  bool is_complete = true;
  for (const int32_t user_id : registered.user_ids) {
    if (user_id == kNoUser) continue;
    if (Find(user_id) == nullptr) result = Add(user_id);
    UserContext* const user = Find(user_id);
    is_complete &= user != nullptr && user->ReadMissingToken();
  }
  PlanNextSync(is_complete);
  const size_t removed = users_.remove_if([&](UserContext& user) {
    if (std::ranges::count(registered.user_ids, user.user_id()) != 0) return false;
    user.Signout();
    return true;
  });
  return removed != 0 ? 0 : result;
}

void LoginSvc::PlanNextSync(bool is_complete) {
  if (is_complete) {
    sync_retry_.Reset();
  } else {
    sync_retry_.Schedule();
  }
  retry_changed_.NotifyAll();
}

void LoginSvc::TryAgain() {
  for (;;) {
    bool syncs;
    {
      base::Lock hold(mutex_);
      while (!has_ended_ && platform::Now() < NextAttempt()) {
        retry_changed_.WaitUntil(mutex_, NextAttempt());
      }
      if (has_ended_) return;
      for (UserContext& user : users_) user.SigninIfDue();
      syncs = sync_retry_.TakeIfDue();
    }
    if (syncs) {
      const DiskHold disk(kDiskModule);  // before the lock, since it may have to wait for the disk
      SyncWithUserService();
    }
    callbacks_.NotifyEvents();
  }
}

platform::Deadline LoginSvc::NextAttempt() {
  platform::Deadline next = sync_retry_.due();
  for (const UserContext& user : users_) next = std::min(next, user.next_signin());
  return next;
}

int32_t LoginSvc::CommandDone(const Command::Address& address, const CommandType& type,
                              int32_t result) {
  if (address.user_id == kNoUser) return CompleteCommand(type, nullptr, address.request_id, result);
  const UserCall user(*this, address.user_id, Gate::kAnybody, kAlways);
  if (!user) return user.error();
  const int32_t outcome = CompleteCommand(type, &*user, address.request_id, result);
  if (user->temporarily_signed_out()) retry_changed_.NotifyAll();
  return outcome;
}

}  // namespace KroYnManager
