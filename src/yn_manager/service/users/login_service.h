// The local users: their list, the one lock under which they are read and changed, and the way from
// a user to a command and back. Safe from any thread. The operations that may need a server stand
// in operations.h and login_requests.h.
#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <memory_resource>

#include "base/mutex.h"
#include "yn_manager/service/completions.h"
#include "yn_manager/service/users/user_context.h"
#include "yn_manager/service/workers/worker_pool.h"

namespace KroYnManager {

using Gate = UserContext::Gate;

class LoginSvc {
 public:
  // When a call delivers the state events that wait.
  enum Events { kOnSuccess, kAlways };

  // Of the manager that runs, or null.
  static std::shared_ptr<LoginSvc> GetInstance();

  LoginSvc(HulCbMgr& callbacks, WorkerThreadPool& workers)
      : callbacks_(callbacks), workers_(workers) {}

  // The first synchronisation with the user service's list; it reports no failure. A later one, and
  // the same on worker 0. A user who has gone is signed out first.
  int32_t InitLocalUsers();
  int32_t SyncLocalUsers();
  int32_t DoSyncLocalUsersJob();
  // Without a word to anybody.
  void RemoveAllUsers();

  // The frame of every call about one user: under the lock, finds them, has them pass the gate and
  // returns `work(user)`. The key is a user id, an online id, an account id or an mAccountId.
  int32_t WithUser(const auto& key, Gate gate, auto work, Events events = kOnSuccess) {
    return WithUsers(
        [&](Users& users) {
          UserContext* const user = Find(users, key);
          if (user == nullptr) return KRO_YN_MANAGER_ERROR_USER_NOT_FOUND;
          const int32_t result = user->Pass(gate);
          return result < 0 ? result : work(*user);
        },
        events);
  }
  // The same for a user who is added first if need be, and whom the user service has to know.
  int32_t WithNewUser(int32_t user_id, auto work) {
    return WithUsers([&](Users& users) {
      const int32_t result = Find(users, user_id) == nullptr ? Add(users, user_id) : 0;
      return result < 0 ? result : work(*Find(users, user_id));
    });
  }

  int32_t GetUserNum(int32_t filter, int32_t& count);
  int32_t GetUserList(int32_t filter, std::span<KroYnManagerUserInfo> list, int32_t& count);

  // Queries that the system interface has no function for.
  int32_t IsTemporarySignout(int32_t user_id, bool& is_temporary);
  int32_t TemporarySignout(int32_t user_id);
  // NOT_AVAILABLE for a user who is signed in, but has no valid token to show for it.
  int32_t CheckSigninNB(const KroYnOnlineId& online_id);
  bool IsValidRefreshToken(int32_t user_id);
  int32_t GetLastAccountLanguage(const KroYnOnlineId& online_id, KroYnLanguageCode& language);
  // The flag cannot be kept here (user_data_store.h): 0 and NOT_AVAILABLE.
  int32_t GetAuthServerErrorFlag(const KroYnOnlineId& online_id, uint32_t& flag);
  // They drop the token that it came with, so the next call asks the server again.
  int32_t ClearParentalControlInfo(const KroYnOnlineId& online_id);
  int32_t ClearParentalControlInfoSubAccount();
  // The coprocessor starts no title, so every title will do.
  int32_t CheckTitleSystemUpdate(const KroYnTitleId&) { return Delivered(0, kAlways); }
  int32_t CheckTitlePatch(const KroYnTitleId&) { return Delivered(0, kAlways); }

  // Requests for those who bring their own callback.
  int32_t CreateRequest();
  int32_t AbortRequest(int32_t request_id) { return workers_.Abort(request_id); }
  int32_t DeleteRequest(int32_t request_id) { return workers_.Delete(request_id); }

  // Has a worker call `run`, and then completes the command as its type says.
  int32_t Queue(const Command::Address& address, const CommandType& type, auto run) {
    return workers_.Enqueue(MakeCommand(
        address, std::move(run),
        [this, address, &type](int32_t result) { return CommandDone(address, type, result); }));
  }

  // Returns `result`. Not under the lock.
  int32_t Delivered(int32_t result, Events events);

 private:
  using Users = std::pmr::list<UserContext>;  // in the order of their addition

  int32_t WithUsers(auto work, Events events = kOnSuccess) {
    int32_t result;
    {
      base::Lock hold(mutex_);
      result = work(users_);
    }
    return Delivered(result, events);
  }

  static UserContext* Find(Users& users, int32_t user_id);
  static UserContext* Find(Users& users, const KroYnOnlineId& online_id);
  static UserContext* Find(Users& users, uint64_t account_id);
  static UserContext* Find(Users& users, const KroYnMAccountId& m_account_id);
  int32_t Add(Users& users, int32_t user_id);
  int32_t Synchronise();
  int32_t CommandDone(const Command::Address& address, const CommandType& type, int32_t result);

  HulCbMgr& callbacks_;
  WorkerThreadPool& workers_;
  std::atomic<bool> has_local_users_ = false;
  std::atomic<int32_t> next_internal_id_ = kFirstInternalRequestId;
  // Recursive for the sake of a request's callback, which may run under it.
  base::RecursiveMutex mutex_;
  Users users_ GUARDED_BY(mutex_){Memory()};
};

// What the lists and kroYnManagerHulGetUserInfo tell of a user.
KroYnManagerUserInfo Describe(UserContext& user);

}  // namespace KroYnManager
