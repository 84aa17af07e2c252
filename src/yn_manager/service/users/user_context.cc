#include "yn_manager/service/users/user_context.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "platform/log.h"
#include "system/user_service/user_service.h"
#include "yn/auth/auth_error.h"
#include "yn/auth/token_client.h"

namespace KroYnManager {
namespace {

KroYnActiveSigninState ActiveStateOf(UserContext::UserSigninState state) {
  switch (state) {
    case UserContext::NOT_SIGN_UP:
      return KRO_YN_ACTIVE_SIGNIN_STATE_NOT_SIGNED_UP;
    case UserContext::SIGNED_OUT_INVALID_SSO:
    case UserContext::SIGNED_OUT_VALID_SSO:
      return KRO_YN_ACTIVE_SIGNIN_STATE_SIGNED_OUT;
    case UserContext::SIGNED_IN_BG:
    case UserContext::SIGNED_IN_WAITING:
    case UserContext::SIGNED_IN_NOT_VALIDATED_BG:
      return KRO_YN_ACTIVE_SIGNIN_STATE_BACKGROUND;
    default:
      return KRO_YN_ACTIVE_SIGNIN_STATE_ACTIVE;
  }
}

KroYnSigninState SigninStateOf(UserContext::UserSigninState state) {
  if (state == UserContext::NOT_SIGN_UP) return KRO_YN_SIGNIN_STATE_NOT_SIGNED_UP;
  return state < UserContext::SIGNED_IN_ACTIVE ? KRO_YN_SIGNIN_STATE_SIGNED_OUT
                                               : KRO_YN_SIGNIN_STATE_SIGNED_IN;
}

// Returns true for the codes by which the ticket server and the authorisation server say that the
// credentials or the account can't be used any more.
bool IsFinalRefusal(int32_t code) {
  const auto among = [&](int32_t base, std::initializer_list<int32_t> numbers) {
    return std::ranges::any_of(numbers, [&](int32_t number) { return code == base + number; });
  };
  return among(KRO_YN_AUTH_ERROR_TICKET_REFUSED, {0x00, 0x27, 0x30, 0x31}) ||
         among(KRO_YN_AUTH_SERVER_ERROR_CODE, {20, 27, 28, 29, 4159, 4165, 4176}) ||
         among(KRO_YN_AUTH_SERVER_ERROR_STATUS, {410});
}

// Returns true for any other error that has a server's own error number, which is 0 if the server
// has sent only a text. An HTTP status alone doesn't count: the server may work again soon. Neither
// does a forced update: the list that asks for it comes over plain HTTP, so anybody may have
// written it.
bool IsTemporaryRefusal(int32_t code) {
  const auto within = [&](int32_t base, int32_t count) {
    return code >= base && code < base + count;
  };
  return code == KRO_YN_AUTH_ERROR_TICKET_REFUSED + 0x4f ||
         within(KRO_YN_AUTH_SERVER_ERROR_CODE, 0x10000) ||
         within(KRO_YN_MANAGER_SERVER_ERROR_CODE, 0xc00000);
}

}  // namespace

int32_t UserContext::Init() {
  uint64_t account_id;
  if (kroUserServiceGetYnAccountId(user_id_, &account_id) == KRO_USER_SERVICE_ERROR_NO_USER) {
    return KRO_YN_MANAGER_ERROR_USER_NOT_FOUND;
  }
  if (const int32_t result = data_.Init(user_id_); result < 0) return result;
  ChooseFirstState();
  return 0;
}

bool UserContext::ReadMissingToken() {
  if (!data_.misses_token()) return true;
  data_.ReadFiles();
  if (data_.misses_token()) return false;
  ChooseFirstState();
  return true;
}

void UserContext::ChooseFirstState() {
  if (data_.account_id() != 0) {
    const bool usable = data_.refresh_token() != nullptr &&
                        data_.CheckYnEnv() != KRO_YN_MANAGER_ERROR_OTHER_ENVIRONMENT;
    ChangeState(usable ? SIGNED_IN_NOT_VALIDATED_BG : SIGNED_OUT_INVALID_SSO);
  }
  if (!signed_in()) PrintState();
}

int32_t UserContext::Pass(Gate gate) {
  if (gate == Gate::kAnybody) return 0;
  const bool has_token = RefreshState();
  if (gate >= Gate::kSignedUp && state_ == NOT_SIGN_UP) return KRO_YN_MANAGER_ERROR_NOT_SIGNED_UP;
  if ((gate >= Gate::kSignedInOrTemporarilyOut && state_ == SIGNED_OUT_INVALID_SSO) ||
      (gate >= Gate::kSignedIn && state_ == SIGNED_OUT_VALID_SSO)) {
    return KRO_YN_MANAGER_ERROR_SIGNED_OUT;
  }
  return gate == Gate::kTokenCached && !has_token ? KRO_YN_MANAGER_ERROR_NOT_CACHED : 0;
}

KroYnSigninState UserContext::GetSigninState() {
  RefreshState();
  return SigninStateOf(state_);
}

KroYnActiveSigninState UserContext::GetActiveSigninState() {
  RefreshState();
  return ActiveStateOf(state_);
}

int32_t UserContext::CheckYnState(int32_t flags) {
  const Gate gate = flags & 2 ? Gate::kSignedIn : flags & 1 ? Gate::kSignedUp : Gate::kAnybody;
  if (const int32_t result = Pass(gate); result < 0 || (flags & 7) == 0) return result;
  return logged_in_ ? Pass(Gate::kSignedIn) : KRO_YN_MANAGER_ERROR_NOT_LOGGED_IN;
}

const Grant* UserContext::ValidGrant() {
  return data_.GetAccessTokenState() == UserData::kValid ? &data_.grant() : nullptr;
}

int32_t UserContext::StoreGrant(const Grant& grant) {
  const KroYnOnlineId before = account().yn_id.handle;
  int32_t result = kroYnAuthTokenCheckAccessToken(grant.access_token.text);
  if (result >= 0) result = data_.SetAccessToken(grant);
  if (result < 0) return result;
  signin_retry_.Reset();
  token_came_ = platform::Now();
  ChangeState(logged_in_ ? SIGNED_IN_ACTIVE : SIGNED_IN_BG);
  if (kroYnCmpOnlineId(&before, &account().yn_id.handle) != 0) AnnounceUserState();
  return 0;
}

bool UserContext::DropPacing::Take() {
  constexpr std::chrono::minutes kShortestPause{1}, kLongestPause{10};
  const platform::Deadline now = platform::Now();
  if (now < next_) return false;
  if (now - next_ > kLongestPause) pause_ = {};  // the last refusal is long ago
  next_ = now + pause_;
  pause_ = std::clamp(2 * pause_, kShortestPause, kLongestPause);
  return true;
}

void UserContext::ReportToken(KroYnManagerTokenVerdict verdict) {
  constexpr std::chrono::seconds kTimeToReachAllServers{30};
  if (verdict == KRO_YN_MANAGER_TOKEN_ACCEPTED) {
    refusals_ = suspicions_ = {};
    token_came_ = {};  // the servers know it, so a later refusal means that they have lost it
    return;
  }
  if (platform::Now() - token_came_ < kTimeToReachAllServers) return;
  if ((verdict == KRO_YN_MANAGER_TOKEN_REFUSED ? refusals_ : suspicions_).Take()) {
    data_.DestroyAccessToken();
  }
}

void UserContext::Signout() {
  const bool was_signed_out = state_ < SIGNED_OUT_VALID_SSO;
  if (!was_signed_out) AnnounceSignout();
  data_.DestroyRefreshToken();  // also keeps one from being read later
  if (!was_signed_out) ChangeState(SIGNED_OUT_INVALID_SSO);
}

void UserContext::TemporarySignout() {
  if (!signed_in()) return;
  AnnounceSignout();
  data_.DestroyAccessTokenAndTicket();
  ChangeState(SIGNED_OUT_VALID_SSO);
}

void UserContext::SignoutIfRefused(int32_t outcome) {
  RefreshState();
  if (!IsFinalRefusal(outcome)) {
    if (!IsTemporaryRefusal(outcome) || !signed_in()) return;
    TemporarySignout();
    signin_retry_.Schedule();
  } else if (temporarily_signed_out()) {
    // The callbacks were already called for the temporary sign-out.
    data_.DestroyRefreshToken();
    state_ = SIGNED_OUT_INVALID_SSO;
  } else {
    Signout();
  }
}

void UserContext::SigninIfDue() {
  if (temporarily_signed_out() && signin_retry_.TakeIfDue()) ChooseFirstState();
}

void UserContext::Login() {
  if (std::exchange(logged_in_, true)) return;
  if (state_ == SIGNED_IN_BG) ChangeState(SIGNED_IN_ACTIVE);
  if (state_ == SIGNED_IN_WAITING) ChangeState(SIGNED_IN_REFRESHING_TOKEN);
  if (state_ == SIGNED_IN_NOT_VALIDATED_BG) ChangeState(SIGNED_IN_NOT_VALIDATED_ACTIVE);
  RefreshState();
}

void UserContext::Logout() {
  if (!std::exchange(logged_in_, false)) return;
  if (state_ == SIGNED_IN_ACTIVE || state_ == SIGNED_IN_REFRESHING_TOKEN) ChangeState(SIGNED_IN_BG);
  if (state_ == SIGNED_IN_NOT_VALIDATED_ACTIVE) ChangeState(SIGNED_IN_NOT_VALIDATED_BG);
  RefreshState();
}

// Every call that changes the cache also sets the state. Only the expiry of the token has to be
// checked here.
bool UserContext::RefreshState() {
  const int32_t token = data_.GetAccessTokenState();
  if (token == UserData::kExpired) {
    ChangeState(logged_in_ ? SIGNED_IN_REFRESHING_TOKEN : SIGNED_IN_WAITING);
  }
  return token == UserData::kValid;
}

void UserContext::ChangeState(UserSigninState state) {
  const bool was_signed_in = signed_in();
  const UserSigninState before = std::exchange(state_, state);
  if (signed_in() != was_signed_in) PrintState();
  if (SigninStateOf(state) != SigninStateOf(before)) {
    callbacks_.EnqueueEvent({StateEvent::kSigninState, user_id_, SigninStateOf(state)});
  }
  if (const KroYnActiveSigninState active = ActiveStateOf(state); active != ActiveStateOf(before)) {
    callbacks_.EnqueueEvent({StateEvent::kActiveSigninState, user_id_, active});
    AnnounceUserState();
  }
}

void UserContext::AnnounceUserState() {
  callbacks_.EnqueueEvent(
      {StateEvent::kUserState, user_id_, ActiveStateOf(state_), account().yn_id.handle});
}

void UserContext::PrintState() const {
  if (state_ == NOT_SIGN_UP) {
    platform::Log("[YnMgrUser\tT]NOT_SIGNED_UP user 0x%08x\n", user_id_);
  } else {
    platform::Log("[YnMgrUser\tT]%s user 0x%08x(%.16s)\n", signed_in() ? "SIGNED_IN" : "SIGNED_OUT",
                  user_id_, account().yn_id.handle.data);
  }
}

void UserContext::AnnounceSignout() {
  StateEvent event = {StateEvent::kBeforeSignout, user_id_, 0, account().yn_id.handle};
  if (const Grant* grant = ValidGrant()) event.access_token = grant->access_token;
  callbacks_.EnqueueEvent(event);
}

}  // namespace KroYnManager
