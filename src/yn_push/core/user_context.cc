#include "yn_push/core/user_context.h"

#include <algorithm>

#include "platform/log.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {

using namespace std::chrono_literals;
using enum UserContext::Status;

std::chrono::seconds RetryDelay(uint32_t retry_interval) {
  return retry_interval != 0 ? std::chrono::seconds(retry_interval) : 60s;
}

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

// On the monotonic clock, so that setting the time of day can't stretch the wait.
std::chrono::seconds UserContext::GetRemainForRetry() const {
  if (!attempt_) return 0s;
  const auto left = RetryDelay(retry_interval_) - (platform::Now() - attempt_->started);
  return std::max(std::chrono::floor<std::chrono::seconds>(left), 0s);
}

bool UserContext::IsRemovable() const {
  return !IsUnderWay() && user_status_ == kAbsent && session_status_ == kAbsent;
}

int32_t UserContext::RequestSessionStatus(Session& session, Request::ResultHandler* handler) {
  if (IsUnderWay() || user_status_ == session_status_) return 0;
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
  if (result == 0) {
    SetSessionStatus(attempt_->requested);
    ForgetAttempt();
  } else {
    attempt_->request_id = 0;
    retry_interval_ = retry_interval;
    requests_.SetResultOfRunning(user_, result);
  }
}

bool UserContext::StartPresenceOnlineRequest(int32_t user_request_id) {
  if (user_status_ == kActive && session_status_ != kActive) return true;
  requests_.SetResult(user_request_id,
                      user_status_ == kActive ? 0 : KRO_YN_PUSH_ERROR_USER_NOT_ONLINE);
  return false;
}

void UserContext::Finalize(int32_t code) {
  if (IsUnderWay()) ForgetAttempt();
  SetSessionStatus(kAbsent);
  requests_.SetResultOfRunning(user_, code);
}

void UserContext::ForgetAttempt() {
  attempt_.reset();
  retry_interval_ = 0;
}

}  // namespace kro::yn::push
