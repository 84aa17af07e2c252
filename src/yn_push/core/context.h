// What the control thread works on: the current session, if there is one, and the users. Users stay
// when a session ends, so that the next one can bind them again.
//
// Any thread may call SendPacket; only the control thread may call the other functions. A change of
// presence is reported with the context's lock held. Calls that send requests throw std::bad_alloc.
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
    // Called on the timers' thread when it is time to repeat a user's failed request.
    virtual void UpdateUserStatus() = 0;

   protected:
    ~Handler() = default;
  };

  Context(Handler& handler, UserRequestList& user_requests);

  // Starts a session. The previous one must have been disconnected.
  int32_t ConnectSession() EXCLUDES(mutex_);
  // Ends the session, if there is one, and waits for its threads. Afterwards no user counts as
  // bound, and the user requests that were waiting for the server end (UserContext::Finalize).
  // Returns the session's retry interval in seconds, or 0.
  //
  // If the server hasn't worked in this session (Session::server_works), the next session begins
  // with the next user, for whom it may succeed. It also does after six short sessions in a row:
  // the server may end each connection that is opened with this user's token.
  uint32_t DisconnectSession(int32_t code, bool was_short) EXCLUDES(mutex_);
  // Returns the session's id, or 0 without a session.
  int32_t GetSessionId() EXCLUDES(mutex_);

  // Asks the account manager how the users are signed in now, and adds those who are new.
  int32_t UpdateUserContextStatus() EXCLUDES(mutex_);
  // Sends the requests that tell the push server how the users are signed in now. It needs an
  // established session, and returns at the first request that can't be sent.
  int32_t UpdateSessionStatus() EXCLUDES(mutex_);
  // Call this with the result of each request that UpdateSessionStatus has sent. It updates the
  // user whom the request was about.
  void ProcessRequestResult(int32_t request_id, int32_t result, uint32_t retry_interval)
      EXCLUDES(mutex_);

  // Starts a request to show a user as online (user_request.h). Returns true if it has to wait for
  // the push server.
  bool StartPresenceOnlineRequest(int32_t user_request_id) EXCLUDES(mutex_);
  // Sends a packet of one of the users (Ctl::SendPacket).
  int32_t SendPacket(Request request, int32_t* request_id) EXCLUDES(mutex_);

 private:
  static constexpr int kMostShortSessions = 6;
  static constexpr std::chrono::minutes kFirstPatience{3};
  static constexpr std::chrono::minutes kLongestPatience{15};

  // Decides how the next session begins.
  void PlanNextSession(const Session& last, bool was_short) REQUIRES(mutex_);
  UserContext* FindUserContext(const KroYnOnlineId& user) REQUIRES(mutex_);
  // Returns null if all slots are in use.
  UserContext* AddUserContext(int32_t user_id, const KroYnOnlineId& user) REQUIRES(mutex_);
  int32_t SetInitialSessionStatus() REQUIRES(mutex_);
  int32_t SetBound(std::span<const KroYnOnlineId> users, UserContext::Status status)
      REQUIRES(mutex_);

  Handler& handler_;
  UserRequestList& user_requests_;
  Timer retry_timer_;
  size_t first_user_ = 0;   // for the next session (Session::Session)
  int short_sessions_ = 0;  // how many in a row, since `first_user_` last moved on
  std::chrono::minutes patience_ = kFirstPatience;  // for the next session

  base::RecursiveMutex mutex_;
  std::shared_ptr<Session> session_ GUARDED_BY(mutex_);
  // The session is established, and the users' contexts know which users the server had bound.
  bool knows_servers_view_ GUARDED_BY(mutex_) = false;
  std::array<std::optional<UserContext>, kMostUsers> users_ GUARDED_BY(mutex_);
};

}  // namespace kro::yn::push
