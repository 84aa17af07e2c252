// The local users: their list, the lock that guards them, and the queueing and completion of their
// commands. Safe from any thread. The operations that may need a server are in operations.h and
// login_requests.h.
#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <memory_resource>
#include <span>
#include <string_view>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "platform/wait.h"
#include "yn_manager/service/completions.h"
#include "yn_manager/service/users/user_context.h"
#include "yn_manager/service/workers/worker_pool.h"

namespace KroYnManager {

using Gate = UserContext::Gate;

class LoginSvc {
 public:
  // When a call delivers the queued state events: always, or only if the call isn't refused.
  enum Events { kUnlessRefused, kAlways };

  // Returns the login service of the running manager, or null if none runs.
  static std::shared_ptr<LoginSvc> GetInstance();

  LoginSvc(HulCbMgr& callbacks, WorkerThreadPool& workers)
      : callbacks_(callbacks), workers_(workers) {}

  // Starts the thread that repeats what has failed. Returns 0 or a kernel code.
  int32_t Start();
  // Adds the users of the user service's list. It reports no failure: a thread repeats it until all
  // users have been added and their token files have been read.
  int32_t InitLocalUsers();
  // Adds and removes users, so that they match the user service's list again. It signs a user out
  // before it removes them.
  int32_t SyncLocalUsers();
  // Makes worker 0 call SyncLocalUsers.
  int32_t DoSyncLocalUsersJob();
  // Adds a user whom the user service knows, unless they have been added already.
  int32_t AddUser(int32_t user_id);
  // Removes all users, without any state events. Nobody can be added afterwards.
  void Term();

  int32_t GetUserNum(int32_t filter, int32_t& count);
  int32_t GetUserList(int32_t filter, std::span<KroYnManagerUserInfo> list, int32_t& count);

  // ---- Queries that nothing in this process makes: the system interface has no function for them

  int32_t IsTemporarySignout(int32_t user_id, bool& is_temporary);
  int32_t TemporarySignout(int32_t user_id);
  // Returns NOT_AVAILABLE for a user who is signed in, but has no valid token.
  int32_t CheckSigninNB(const KroYnOnlineId& online_id);
  bool IsValidRefreshToken(int32_t user_id);
  int32_t GetLastAccountLanguage(const KroYnOnlineId& online_id, KroYnLanguageCode& language);
  // Always fails and sets `flag` to 0, because the file that would contain the flag is out of reach
  // (user_data_store.h).
  int32_t GetAuthServerErrorFlag(const KroYnOnlineId& online_id, uint32_t& flag);
  // Drops the user's parental control data. It also drops the token that came with that, so that
  // the next request asks the server again.
  int32_t ClearParentalControlInfo(const KroYnOnlineId& online_id);
  // Does the same for every user whose account is a sub-account.
  int32_t ClearParentalControlInfoSubAccount();
  // Always returns 0, whatever the title, since the coprocessor starts none.
  int32_t CheckTitleSystemUpdate(const KroYnTitleId&) { return Delivered(0); }
  // Always returns 0, whatever the title, since the coprocessor starts none.
  int32_t CheckTitlePatch(const KroYnTitleId&) { return Delivered(0); }

  // ---- Requests of callers that have their own callback

  int32_t CreateRequest();
  int32_t AbortRequest(int32_t request_id) { return workers_.Abort(request_id); }
  int32_t DeleteRequest(int32_t request_id) { return workers_.Delete(request_id); }

  // Tells the user whose cached access token this is what a service has answered to it
  // (UserContext::ReportToken). Does nothing if the token is no longer cached.
  void ReportAccessToken(std::string_view token, KroYnManagerTokenVerdict verdict);

  // ---- Commands and events

  // Makes a worker call `run`, and then complete the command as its type defines.
  int32_t Queue(const Command::Address& address, const CommandType& type, auto run) {
    return workers_.Enqueue(MakeCommand(
        address, std::move(run),
        [this, address, &type](int32_t result) { return CommandDone(address, type, result); }));
  }

  // Delivers the queued state events, and returns `result`. The caller must not hold the login
  // service's lock.
  int32_t Delivered(int32_t result) {
    callbacks_.NotifyEvents();
    return result;
  }

 private:
  friend class UserCall;

  UserContext* Find(int32_t user_id) REQUIRES(mutex_);
  UserContext* Find(const KroYnOnlineId& online_id) REQUIRES(mutex_);
  UserContext* Find(uint64_t account_id) REQUIRES(mutex_);
  UserContext* Find(const KroYnMAccountId& m_account_id) REQUIRES(mutex_);
  int32_t Add(int32_t user_id) REQUIRES(mutex_);
  int32_t SyncWithUserService();
  void PlanNextSync(bool is_complete) REQUIRES(mutex_);
  void TryAgain();
  platform::Deadline NextAttempt() REQUIRES(mutex_);
  int32_t CommandDone(const Command::Address& address, const CommandType& type, int32_t result);

  HulCbMgr& callbacks_;
  WorkerThreadPool& workers_;
  std::atomic<bool> has_local_users_ = false;
  platform::Thread retry_thread_;
  std::atomic<int32_t> next_internal_id_ = kFirstInternalRequestId;
  // It is recursive because a request's callback may run under it and call the login service.
  base::RecursiveMutex mutex_;
  // Wakes the thread that repeats what has failed, because it has to end or has more to do.
  platform::Condition retry_changed_;
  bool has_ended_ GUARDED_BY(mutex_) = false;
  Retry sync_retry_ GUARDED_BY(mutex_){std::chrono::seconds(1)};
  // The users, in the order in which they were added.
  std::pmr::list<UserContext> users_ GUARDED_BY(mutex_){Memory()};
};

// A call about one user, who is found by user id, online id, account id or mAccountId:
//
//   const UserCall user(login, online_id, Gate::kSignedIn);
//   if (!user) return user.error();
//   token = user->data().grant().access_token;
//
// It takes the login service's lock, finds the user, and checks that they pass the gate. Its
// destructor releases the lock, and then delivers the queued state events.
class [[nodiscard]] UserCall {
 public:
  UserCall(LoginSvc& login, const auto& key, Gate gate = Gate::kAnybody,
           LoginSvc::Events events = LoginSvc::kUnlessRefused) NO_THREAD_SAFETY_ANALYSIS
      : login_(login),
        events_(events) {
    login.mutex_.Lock();
    user_ = login.Find(key);
    error_ = user_ == nullptr ? KRO_YN_MANAGER_ERROR_USER_NOT_FOUND : user_->Pass(gate);
  }
  ~UserCall() NO_THREAD_SAFETY_ANALYSIS {
    login_.mutex_.Unlock();
    if (error_ == 0 || events_ == LoginSvc::kAlways) login_.callbacks_.NotifyEvents();
  }
  UserCall(const UserCall&) = delete;
  UserCall& operator=(const UserCall&) = delete;

  explicit operator bool() const { return error_ == 0; }
  int32_t error() const { return error_; }
  UserContext& operator*() const { return *user_; }
  UserContext* operator->() const { return user_; }

 private:
  LoginSvc& login_;
  const LoginSvc::Events events_;
  UserContext* user_;
  int32_t error_;
};

// Returns a user's record for the lists and for kroYnManagerHulGetUserInfo.
KroYnManagerUserInfo Describe(UserContext& user);

}  // namespace KroYnManager
