// One user's two views: how they are signed in at the console, and how the push server holds them
// on the present connection. While the two differ it makes the request that brings the server one
// step closer, one at a time:
//
//   server   not bound -bind-> asleep <-status-> active;   unbind from either
//
// Its owner guards it.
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
  // At the console: logged in, signed in in the background, signed out. At the server: active,
  // asleep, not bound.
  enum class Status { kActive, kAsleep, kAbsent };

  class PresenceHandler {
   public:
    virtual void onPresenceChanged(const KroYnOnlineId& user, KroYnPushUserPresence presence) = 0;

   protected:
    ~PresenceHandler() = default;
  };

  // Those of `requests` that are running for this user get their result here.
  UserContext(const KroYnOnlineId& user, bool guest, PresenceHandler& handler,
              UserRequestList& requests);

  const KroYnOnlineId& user() const { return user_; }
  bool IsOnline() const { return session_status_ == Status::kActive; }

  // Fails when the user becomes active and the time of that can't be read.
  int32_t SetUserStatus(Status status);
  void SetSessionStatus(Status status);

  // Zero when the last request, failed or still under way, no longer holds the next one back.
  std::chrono::seconds GetRemainForRetry() const;
  // Neither signed in nor bound, and nothing under way.
  bool IsRemovable() const;
  // Starts the next request, if one is needed and none is under way.
  int32_t RequestSessionStatus(Session& session, Request::ResultHandler* handler);
  // Ignores the requests of others.
  void ProcessRequestResult(int32_t request_id, int32_t result, uint32_t retry_interval);

  // For a request that has just been started. True if it has to wait for the server.
  bool StartPresenceOnlineRequest(int32_t user_request_id);

  // The connection has ended.
  void Finalize(int32_t code);

 private:
  // From its start until it succeeds or the connection ends under it.
  struct Attempt {
    int32_t request_id;  // 0 once it has failed
    Status requested;
    platform::Deadline started;
  };

  bool IsUnderWay() const { return attempt_ && attempt_->request_id != 0; }
  void ForgetAttempt();

  const KroYnOnlineId user_;
  const bool guest_;
  PresenceHandler& handler_;
  UserRequestList& requests_;

  Status user_status_ = Status::kAbsent;
  Status session_status_ = Status::kAbsent;
  Time login_time_;
  std::optional<Attempt> attempt_;
  uint32_t retry_interval_ = 0;  // what the server said with the last failure
};

// What the server has asked for, or a minute if that is 0.
std::chrono::seconds RetryDelay(uint32_t retry_interval);

}  // namespace kro::yn::push
