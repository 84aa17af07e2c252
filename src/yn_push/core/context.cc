#include "yn_push/core/context.h"

#include <algorithm>
#include <utility>

#include "system/user_service/user_service.h"
#include "yn/ynext/panic.h"

namespace kro::yn::push {
namespace {

using Status = UserContext::Status;

// Only a user who is online may send packets of this type.
constexpr int32_t kPacketTypeNeedsPresence = 2;

Status StatusAmong(const SignedInUsers& signed_in, const KroYnOnlineId& user) {
  for (const KroYnManagerUserInfo& info : signed_in.all()) {
    if (kroYnCmpOnlineId(&info.yn_id.handle, &user) != 0) continue;
    return info.state == KRO_YN_ACTIVE_SIGNIN_STATE_ACTIVE ? Status::kActive : Status::kAsleep;
  }
  return Status::kAbsent;
}

bool HasToken(const UserContext& user) {
  KroYnAccessToken token;
  KroYnIdToken id_token;
  return kroYnManagerHulGetHulTokenNB(&user.user(), &token, &id_token) >= 0;
}

}  // namespace

Context::Context(Handler& handler, UserRequestList& user_requests)
    : handler_(handler),
      user_requests_(user_requests),
      retry_timer_([this] { handler_.UpdateUserStatus(); }) {}

int32_t Context::ConnectSession() {
  auto session =
      std::allocate_shared<Session>(std::pmr::polymorphic_allocator<>(kroYnPushMemoryGetResource()),
                                    handler_, first_user_, patience_);
  if (const int32_t result = session->Start(); result < 0) return result;
  base::Lock hold(mutex_);
  KRO_YN_ASSERT(session_ == nullptr);
  session_ = std::move(session);
  return 0;
}

uint32_t Context::DisconnectSession(int32_t code, bool was_short) {
  std::shared_ptr<Session> session;
  {
    base::Lock hold(mutex_);
    session = std::move(session_);
    knows_servers_view_ = false;
  }
  // The lock is not held here: Stop waits for the session's thread, on which a callback may be
  // calling SendPacket.
  if (session != nullptr) session->Stop();
  retry_timer_.Stop();
  base::Lock hold(mutex_);
  if (session != nullptr) PlanNextSession(*session, was_short);
  for (std::optional<UserContext>& user : users_) {
    if (user) user->Finalize(code);
  }
  return session != nullptr ? session->retry_interval() : 0;
}

void Context::PlanNextSession(const Session& last, bool was_short) {
  short_sessions_ = was_short ? short_sessions_ + 1 : 0;
  first_user_ = last.last_user();
  if (!last.server_works() || short_sessions_ == kMostShortSessions) {
    ++first_user_;
    short_sessions_ = 0;
  }
  if (last.server_works()) {
    patience_ = kFirstPatience;
  } else if (last.gave_up()) {
    // Perhaps the server only needs longer, so the next session waits twice as long for an answer.
    patience_ = std::min(2 * patience_, kLongestPatience);
  }
}

int32_t Context::GetSessionId() {
  base::Lock hold(mutex_);
  return session_ != nullptr ? session_->id() : 0;
}

int32_t Context::UpdateUserContextStatus() {
  SignedInUsers signed_in;
  if (const int32_t result = signed_in.Fetch(); result < 0) return result;
  base::Lock hold(mutex_);
  for (const KroYnManagerUserInfo& info : signed_in.all()) {
    const KroYnOnlineId& user = info.yn_id.handle;
    if (FindUserContext(user) == nullptr && AddUserContext(info.user_id, user) == nullptr) {
      return KRO_YN_PUSH_ERROR_TOO_MANY_USERS;
    }
  }
  for (std::optional<UserContext>& user : users_) {
    if (!user) continue;
    const int32_t result = user->SetUserStatus(StatusAmong(signed_in, user->user()));
    if (result < 0) return result;
  }
  return 0;
}

int32_t Context::UpdateSessionStatus() {
  std::optional<std::chrono::milliseconds> first_retry;
  {
    base::Lock hold(mutex_);
    KRO_YN_ASSERT(session_ != nullptr);
    if (!knows_servers_view_) {
      if (const int32_t result = SetInitialSessionStatus(); result < 0) return result;
    }
    // The session sends one request after the other, and may have to wait for a user's token before
    // it sends their request. Users who already have a token therefore come first.
    std::array<std::optional<UserContext>*, kMostUsers> users;
    std::ranges::transform(users_, users.begin(), [](auto& user) { return &user; });
    std::stable_partition(users.begin(), users.end(),
                          [](const auto* user) { return *user && HasToken(**user); });
    for (std::optional<UserContext>* const place : users) {
      std::optional<UserContext>& user = *place;
      if (!user) continue;
      if (const auto remain = user->GetRemainForRetry(); remain.count() > 0) {
        first_retry = std::min(remain, first_retry.value_or(remain));
      } else if (user->IsRemovable()) {
        user.reset();
      } else if (const int32_t result = user->RequestSessionStatus(*session_, &handler_);
                 result < 0) {
        return result;
      }
    }
  }
  if (first_retry) {
    retry_timer_.Start(*first_retry);
  } else {
    retry_timer_.Stop();
  }
  return 0;
}

// Tells the users' contexts whom the server had bound when the session was established. All others
// already count as not bound, since the last session's end.
int32_t Context::SetInitialSessionStatus() {
  const Connection::BindUserInfo bound = session_->bind_user_info();
  int32_t result = SetBound(std::span(bound.active).first(bound.activeCount), Status::kActive);
  if (result < 0) return result;
  result = SetBound(std::span(bound.sleep).first(bound.sleepCount), Status::kAsleep);
  knows_servers_view_ = result >= 0;
  return result;
}

// Stores the status that `users` have at the server: active or asleep. Users whom this console
// doesn't know are unbound.
int32_t Context::SetBound(std::span<const KroYnOnlineId> users, Status status) {
  for (const KroYnOnlineId& online_id : users) {
    UserContext* user = FindUserContext(online_id);
    if (int32_t user_id;
        user == nullptr && kroYnManagerHulOnlineId2UserId(&online_id, &user_id) >= 0) {
      user = AddUserContext(user_id, online_id);
      if (user == nullptr) return KRO_YN_PUSH_ERROR_TOO_MANY_USERS;
    }
    if (user != nullptr) {
      user->SetSessionStatus(status);
    } else if (const int32_t result = session_->UnbindUser(online_id, nullptr, nullptr);
               result < 0) {
      return result;
    }
  }
  return 0;
}

void Context::ProcessRequestResult(int32_t request_id, int32_t result, uint32_t retry_interval) {
  base::Lock hold(mutex_);
  for (std::optional<UserContext>& user : users_) {
    if (user) user->ProcessRequestResult(request_id, result, retry_interval);
  }
}

bool Context::StartPresenceOnlineRequest(int32_t user_request_id) {
  const std::optional<KroYnOnlineId> online_id = user_requests_.Start(user_request_id);
  if (!online_id) return false;
  base::Lock hold(mutex_);
  UserContext* user = FindUserContext(*online_id);
  if (user != nullptr) return user->StartPresenceOnlineRequest(user_request_id);
  user_requests_.SetResult(user_request_id, KRO_YN_PUSH_ERROR_USER_NOT_FOUND);
  return false;
}

int32_t Context::SendPacket(Request request, int32_t* request_id) {
  KroYnOnlineId online_id;
  if (const int32_t result = request.packet->GetOnlineId(&online_id); result < 0) return result;
  base::Lock hold(mutex_);
  if (!knows_servers_view_) return KRO_YN_PUSH_ERROR_NOT_CONNECTED;
  const UserContext* user = FindUserContext(online_id);
  if (user == nullptr) return KRO_YN_PUSH_ERROR_USER_NOT_FOUND;
  int32_t packet_type;
  if (const int32_t result = request.packet->GetPacketType(&packet_type); result < 0) return result;
  if (packet_type == kPacketTypeNeedsPresence && !user->IsOnline()) {
    return KRO_YN_PUSH_ERROR_USER_NOT_ONLINE;
  }
  request.with_token = request.type == Request::TYPE_REQUEST_TRANSACTION;
  request.handler = &handler_;
  return session_->SendPacket(std::move(request), request_id);
}

UserContext* Context::FindUserContext(const KroYnOnlineId& online_id) {
  for (std::optional<UserContext>& user : users_) {
    if (user && kroYnCmpOnlineId(&user->user(), &online_id) == 0) return &*user;
  }
  return nullptr;
}

UserContext* Context::AddUserContext(int32_t user_id, const KroYnOnlineId& online_id) {
  for (std::optional<UserContext>& slot : users_) {
    if (slot) continue;
    return &slot.emplace(online_id, kroUserServiceIsGuestUser(user_id) == 1, handler_,
                         user_requests_);
  }
  return nullptr;
}

}  // namespace kro::yn::push
