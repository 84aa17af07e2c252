// A user's state is known in two places: the console knows how the user is signed in, and the push
// server knows what this console has told it on the current connection. While the two differ, a
// UserContext sends requests, one at a time, that bring the server's view closer to the console's:
//
//   at the server:   not bound --bind--> asleep <--status--> active
//                          ^                 |                   |
//                          `------unbind-----+-------------------'
//
// A UserContext has no lock of its own; Context guards it with its lock.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "platform/clock.h"
#include "yn/ynext/time/time.h"
#include "yn_push/core/session.h"
#include "yn_push/core/user_request.h"

namespace kro::yn::push {

class UserContext {
 public:
  // A user's status at the console (logged in, signed in but not logged in, signed out), or at the
  // push server (active, asleep, not bound).
  enum class Status { kActive, kAsleep, kAbsent };

  class PresenceHandler {
   public:
    virtual void onPresenceChanged(const KroYnOnlineId& user, KroYnPushUserPresence presence) = 0;

   protected:
    ~PresenceHandler() = default;
  };

  // `requests` holds all users' requests to be shown as online. This object finishes the running
  // ones of its own user.
  UserContext(const KroYnOnlineId& user, bool guest, PresenceHandler& handler,
              UserRequestList& requests);

  const KroYnOnlineId& user() const { return user_; }
  bool IsOnline() const { return session_status_ == Status::kActive; }

  // Stores how the user is signed in at the console. Fails if the user becomes active and the
  // clocks can't be read: the server wants the time of the login.
  int32_t SetUserStatus(Status status);
  // Stores the user's status at the push server, and reports a user who has gone online or offline.
  void SetSessionStatus(Status status);

  // Returns how long the next request has to wait because the last one failed, or zero.
  std::chrono::milliseconds GetRemainForRetry() const;
  // Returns whether the object is no longer needed: the user is neither signed in nor bound, and no
  // request is under way.
  bool IsRemovable() const;
  // Starts the next request, if one is needed and none is under way.
  int32_t RequestSessionStatus(Session& session, Request::ResultHandler* handler);
  // Processes the result of a request. Does nothing if it is another user's request.
  void ProcessRequestResult(int32_t request_id, int32_t result, uint32_t retry_interval);

  // Starts a request to show the user as online. Returns true if it has to wait for the push
  // server; otherwise the request gets its result at once.
  bool StartPresenceOnlineRequest(int32_t user_request_id);

  // Call this when the connection has ended. `code` is KRO_YN_PUSH_ERROR_NO_NETWORK if the console
  // has lost its network. Running requests to show the user as online then end with
  // KRO_YN_PUSH_ERROR_DISCONNECTED, and otherwise with `code`.
  void Finalize(int32_t code);

 private:
  // A request that is under way.
  struct Attempt {
    int32_t request_id;
    Status requested;
    platform::Deadline started;
  };

  // Makes the next request wait until RetryDelay(retry_interval) has passed since the start of the
  // failed one, but at least for a second from now.
  void Fail(const Attempt& attempt, uint32_t retry_interval);

  const KroYnOnlineId user_;
  const bool guest_;
  PresenceHandler& handler_;
  UserRequestList& requests_;

  Status user_status_ = Status::kAbsent;
  Status session_status_ = Status::kAbsent;
  Time login_time_;
  std::optional<Attempt> attempt_;
  bool cut_off_ = false;  // the connection ended before the last request was answered
  platform::Deadline next_attempt_;
};

}  // namespace kro::yn::push
