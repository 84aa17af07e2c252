#include "yn_push/core/user_context.h"

#include <algorithm>
#include <utility>

#include "platform/log.h"
#include "yn_push/channel/push_error.h"
#include "yn_push/core/retry_delay.h"

namespace kro::yn::push {

using namespace std::chrono_literals;
using enum UserContext::Status;

UserContext::UserContext(const KroYnOnlineId& user, bool guest, PresenceHandler& handler,
                         UserRequestList& requests)
    : user_(user), guest_(guest), handler_(handler), requests_(requests) {}

int32_t UserContext::SetUserStatus(Status status) {
  if (status == user_status_) return 0;
  if (status == kActive) {
    Time user_clock;
    if (const int32_t result = Time::GetNetworkClock(&login_time_); result < 0) return result;
    if (const int32_t result = Time::GetUserClock(&user_clock); result < 0) return result;
  } else {
    requests_.SetResultOfRunning(user_, KRO_YN_PUSH_ERROR_USER_NOT_ONLINE);
  }
  user_status_ = status;
  return 0;
}

void UserContext::SetSessionStatus(Status status) {
  const bool was_online = IsOnline();
  const bool online = status == kActive;
  session_status_ = status;
  if (online == was_online) return;
  if (online) requests_.SetResultOfRunning(user_, 0);
  handler_.onPresenceChanged(
      user_, online ? KRO_YN_PUSH_USER_PRESENCE_ONLINE : KRO_YN_PUSH_USER_PRESENCE_OFFLINE);
  platform::Log("\n*** PRESENCE %s (%.16s) ***\n\n", online ? "ONLINE" : "OFFLINE", user_.data);
}

// Uses the monotonic clock, so that a change of the time of day can't make the wait longer.
std::chrono::milliseconds UserContext::GetRemainForRetry() const {
  using std::chrono::milliseconds;
  return std::max(std::chrono::ceil<milliseconds>(next_attempt_ - platform::Now()), 0ms);
}

bool UserContext::IsRemovable() const {
  return !attempt_ && user_status_ == kAbsent && session_status_ == kAbsent;
}

int32_t UserContext::RequestSessionStatus(Session& session, Request::ResultHandler* handler) {
  if (attempt_ || user_status_ == session_status_) return 0;
  const Status requested = session_status_ == kAbsent ? kAsleep : user_status_;
  int32_t id = 0;
  int32_t result;
  if (session_status_ == kAbsent) {
    result = session.BindUser(user_, guest_, handler, &id);
  } else if (requested == kAbsent) {
    result = session.UnbindUser(user_, handler, &id);
  } else if (requested == kActive) {
    result =
        session.ChangeUserStatus(user_, KRO_YN_PUSH_USER_STATUS_ACTIVE, &login_time_, handler, &id);
  } else {
    result = session.ChangeUserStatus(user_, KRO_YN_PUSH_USER_STATUS_SLEEP, nullptr, handler, &id);
  }
  if (result < 0) return result;
  attempt_ = {id, requested, platform::Now()};
  return 0;
}

void UserContext::ProcessRequestResult(int32_t request_id, int32_t result,
                                       uint32_t retry_interval) {
  if (!attempt_ || attempt_->request_id != request_id) return;
  const Attempt attempt = *std::exchange(attempt_, std::nullopt);
  cut_off_ = false;
  if (result == 0) {
    SetSessionStatus(attempt.requested);
  } else {
    platform::Log("YnPush Request for %.16s failed. (code=%x)\n", user_.data, result);
    Fail(attempt, retry_interval);
    requests_.SetResultOfRunning(user_, result);
  }
}

// The next attempt is at least a second away, even if the interval is short or the refusal came
// late.
void UserContext::Fail(const Attempt& attempt, uint32_t retry_interval) {
  next_attempt_ = std::max(attempt.started + RetryDelay(retry_interval), platform::After(1s));
}

bool UserContext::StartPresenceOnlineRequest(int32_t user_request_id) {
  if (user_status_ == kActive && session_status_ != kActive) return true;
  requests_.SetResult(user_request_id,
                      user_status_ == kActive ? 0 : KRO_YN_PUSH_ERROR_USER_NOT_ONLINE);
  return false;
}

void UserContext::Finalize(int32_t code) {
  // A request that the connection's end has cut off was not refused, so the next connection begins
  // with it again. But if that happens twice in a row, the request itself may be what makes the
  // service end the connection. Then it has to wait. A pulled cable says nothing about the request.
  const bool network_lost = code == KRO_YN_PUSH_ERROR_NO_NETWORK;
  if (attempt_) {
    if (!network_lost && std::exchange(cut_off_, true)) Fail(*attempt_, 0);
    attempt_.reset();
  }
  SetSessionStatus(kAbsent);
  requests_.SetResultOfRunning(user_, network_lost ? KRO_YN_PUSH_ERROR_DISCONNECTED : code);
}

}  // namespace kro::yn::push
