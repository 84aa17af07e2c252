#include "yn_manager/service/users/login_service.h"

#include <algorithm>
#include <cstring>

#include "common_lib/frame/no_memory.h"
#include "platform/log.h"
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

int32_t DropTokens(UserContext& user) {
  user.data().DestroyAccessTokenAndTicket();
  return 0;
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

int32_t LoginSvc::InitLocalUsers() {
  if (has_local_users_.exchange(true)) {
    platform::Log("[YnMgrLoginSvc\t] %s() Already initialized local user\n", __func__);
    return KRO_YN_MANAGER_ERROR_ALREADY_INITIALIZED;
  }
  return std::max(Synchronise(), 0);
}

int32_t LoginSvc::SyncLocalUsers() {
  return has_local_users_ ? Synchronise() : KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
}

int32_t LoginSvc::DoSyncLocalUsersJob() {
  if (!has_local_users_) return 0;
  return Queue({next_internal_id_++, kNoUser, {}}, kPlainCommand,
               [this] { return SyncLocalUsers(); });
}

void LoginSvc::RemoveAllUsers() {
  base::Lock hold(mutex_);
  users_.clear();
}

int32_t LoginSvc::GetUserNum(int32_t filter, int32_t& count) {
  return WithUsers([&](Users& users) {
    count = std::ranges::count_if(users, [&](auto& user) { return PassesFilter(user, filter); });
    return 0;
  });
}

int32_t LoginSvc::GetUserList(int32_t filter, std::span<KroYnManagerUserInfo> list,
                              int32_t& count) {
  return WithUsers([&](Users& users) {
    auto next = list.begin();
    for (UserContext& user : users) {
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
  });
}

int32_t LoginSvc::IsTemporarySignout(int32_t user_id, bool& is_temporary) {
  const auto ask = [&](UserContext& user) {
    is_temporary = user.temporarily_signed_out();
    return 0;
  };
  return WithUser(user_id, Gate::kAnybody, ask, kAlways);
}

int32_t LoginSvc::TemporarySignout(int32_t user_id) {
  const auto sign_out = [](UserContext& user) {
    user.TemporarySignout();
    return 0;
  };
  return WithUser(user_id, Gate::kAnybody, sign_out, kAlways);
}

int32_t LoginSvc::CheckSigninNB(const KroYnOnlineId& online_id) {
  const int32_t result = WithUser(online_id, Gate::kTokenCached, [](UserContext&) { return 0; });
  return result == KRO_YN_MANAGER_ERROR_NOT_CACHED ? KRO_YN_MANAGER_ERROR_NOT_AVAILABLE : result;
}

bool LoginSvc::IsValidRefreshToken(int32_t user_id) {
  return WithUser(user_id, Gate::kSignedInOrTemporarilyOut, [](UserContext&) { return 0; }) == 0;
}

int32_t LoginSvc::GetLastAccountLanguage(const KroYnOnlineId& online_id,
                                         KroYnLanguageCode& language) {
  return WithUser(online_id, Gate::kAnybody, [&](UserContext& user) {
    language = user.data().last_account_language();
    return 0;
  });
}

int32_t LoginSvc::GetAuthServerErrorFlag(const KroYnOnlineId& online_id, uint32_t& flag) {
  flag = 0;
  return WithUser(online_id, Gate::kAnybody,
                  [](UserContext&) { return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE; });
}

int32_t LoginSvc::ClearParentalControlInfo(const KroYnOnlineId& online_id) {
  return WithUser(online_id, Gate::kSignedIn, DropTokens);
}

int32_t LoginSvc::ClearParentalControlInfoSubAccount() {
  return WithUsers([](Users& users) {
    for (UserContext& user : users) {
      if (user.account().is_sub_account && user.Pass(Gate::kSignedIn) == 0) DropTokens(user);
    }
    return 0;
  });
}

int32_t LoginSvc::CreateRequest() { return kroYnManagerCoreCreateRequest(); }

int32_t LoginSvc::Delivered(int32_t result, Events events) {
  if (result >= 0 || events == kAlways) callbacks_.NotifyEvents();
  return result;
}

UserContext* LoginSvc::Find(Users& users, int32_t user_id) {
  return FindIf(users, [&](UserContext& user) { return user.user_id() == user_id; });
}

UserContext* LoginSvc::Find(Users& users, const KroYnOnlineId& online_id) {
  return FindIf(users, [&](UserContext& user) {
    return kroYnCmpOnlineId(&user.account().yn_id.handle, &online_id) == 0 && HasAccount(user) &&
           user.data().CheckYnEnv() == 0;
  });
}

UserContext* LoginSvc::Find(Users& users, uint64_t account_id) {
  return FindIf(users,
                [&](UserContext& user) { return user.data().CheckAccountId(account_id) == 0; });
}

UserContext* LoginSvc::Find(Users& users, const KroYnMAccountId& m_account_id) {
  return FindIf(users, [&](UserContext& user) {
    return HasAccount(user) && strncmp(user.account().m_account_id.text, m_account_id.text,
                                       sizeof(m_account_id.text) - 1) == 0;
  });
}

int32_t LoginSvc::Add(Users& users, int32_t user_id) {
  if (user_id == kNoUser) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return frame::OrNoMemory(KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY, [&] {
    const int32_t result = users.emplace_back(user_id, callbacks_).Init();
    if (result < 0) users.pop_back();
    return result;
  });
}

// Returns the result of the last addition or removal. Whoever could not be added is tried again the
// next time.
int32_t LoginSvc::Synchronise() {
  KroUserServiceRegisteredUserIdList registered;
  int32_t result = kroUserServiceGetRegisteredUserIdList(&registered);
  if (result < 0) return Delivered(result, kAlways);
  const auto synchronise = [&](Users& users) {
    for (const int32_t user_id : registered.user_ids) {
      if (user_id != kNoUser && Find(users, user_id) == nullptr) result = Add(users, user_id);
    }
    const size_t removed = users.remove_if([&](UserContext& user) {
      if (std::ranges::count(registered.user_ids, user.user_id()) != 0) return false;
      user.Signout();
      return true;
    });
    return removed != 0 ? 0 : result;
  };
  return WithUsers(synchronise, kAlways);
}

int32_t LoginSvc::CommandDone(const Command::Address& address, const CommandType& type,
                              int32_t result) {
  if (address.user_id == kNoUser) return CompleteCommand(type, nullptr, address.request_id, result);
  const auto complete = [&](UserContext& user) {
    return CompleteCommand(type, &user, address.request_id, result);
  };
  return WithUser(address.user_id, Gate::kAnybody, complete, kAlways);
}

}  // namespace KroYnManager
