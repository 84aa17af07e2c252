// The console as the push service should know it: the present session, if there is one, and the
// users, who outlast it.
//
// The control thread makes all calls but SendPacket, which is safe from any thread. Presence is
// reported with the context's lock held. Calls that make requests throw std::bad_alloc.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "base/mutex.h"
#include "yn_push/core/session.h"
#include "yn_push/core/signed_in_users.h"
#include "yn_push/core/timer.h"
#include "yn_push/core/user_context.h"

namespace kro::yn::push {

class Context {
 public:
  class Handler : public Session::EventHandler,
                  public Request::ResultHandler,
                  public UserContext::PresenceHandler {
   public:
    // On the timers' thread: a user's failed request may be made again.
    virtual void UpdateUserStatus() = 0;

   protected:
    ~Handler() = default;
  };

  Context(Handler& handler, UserRequestList& user_requests);

  // There is no session yet.
  int32_t ConnectSession() EXCLUDES(mutex_);
  // Waits for the session's end; then nobody is bound, and waiting user requests end with `code`.
  // Returns the session's retry interval, or 0.
  uint32_t DisconnectSession(int32_t code) EXCLUDES(mutex_);
  // 0 without a session.
  int32_t GetSessionId() EXCLUDES(mutex_);

  // Brings the users up to date with the account manager.
  int32_t UpdateUserContextStatus() EXCLUDES(mutex_);
  // Tells the server of an established session what it has to know. The first failure ends it.
  int32_t UpdateSessionStatus() EXCLUDES(mutex_);
  void ProcessRequestResult(int32_t request_id, int32_t result, uint32_t retry_interval)
      EXCLUDES(mutex_);

  // True if the request now waits for the server.
  bool StartPresenceOnlineRequest(int32_t user_request_id) EXCLUDES(mutex_);
  int32_t SendPacket(Request request, int32_t* request_id) EXCLUDES(mutex_);

 private:
  UserContext* FindUserContext(const KroYnOnlineId& user) REQUIRES(mutex_);
  // Null when all slots are in use.
  UserContext* AddUserContext(int32_t user_id, const KroYnOnlineId& user) REQUIRES(mutex_);
  int32_t SetInitialSessionStatus() REQUIRES(mutex_);
  int32_t SetBound(std::span<const KroYnOnlineId> users, UserContext::Status status)
      REQUIRES(mutex_);

  Handler& handler_;
  UserRequestList& user_requests_;
  Timer retry_timer_;

  base::RecursiveMutex mutex_;
  std::shared_ptr<Session> session_ GUARDED_BY(mutex_);
  bool knows_servers_view_ GUARDED_BY(mutex_) = false;
  std::array<std::optional<UserContext>, kMostUsers> users_ GUARDED_BY(mutex_);
};

}  // namespace kro::yn::push
