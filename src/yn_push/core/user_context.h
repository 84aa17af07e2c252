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

  // Zero when no failure holds the next request back.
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
  // A request that is under way.
  struct Attempt {
    int32_t request_id;
    Status requested;
    platform::Deadline started;
  };

  // The next request comes when `retry_interval` has passed since the start of this one.
  void Fail(const Attempt& attempt, uint32_t retry_interval);

  const KroYnOnlineId user_;
  const bool guest_;
  PresenceHandler& handler_;
  UserRequestList& requests_;

  Status user_status_ = Status::kAbsent;
  Status session_status_ = Status::kAbsent;
  Time login_time_;
  std::optional<Attempt> attempt_;
  bool cut_off_ = false;  // the connection ended under the last request
  platform::Deadline next_attempt_;
};

// What the server has asked for, or a minute if that is 0.
std::chrono::seconds RetryDelay(uint32_t retry_interval);

}  // namespace kro::yn::push
