// One local user's sign-in state, and their cached data. It has no lock: every call is made under
// the login service's lock. The events of a change are only queued by these calls
// (state_callbacks.h).
//
//                       files                first token         token expires
//   NOT_SIGN_UP --------------> NOT_VALIDATED -----------> BG <-----------------> WAITING
//        |                            \                    |      new token          /
//        | account, no usable token    `-------------------+------------------------'
//        v                                      refused    |    "not now"
//   SIGNED_OUT_INVALID_SSO <-------------------------------+---------------> SIGNED_OUT_VALID_SSO
//
// A user who has been refused with "not now" is signed in again after a pause: NOT_VALIDATED. A
// user who is logged in at the console has a twin of each signed-in state.
#pragma once

#include <cstdint>

#include "yn_manager/data/user_data.h"
#include "yn_manager/service/users/retry.h"
#include "yn_manager/service/users/state_callbacks.h"

namespace KroYnManager {

class UserContext {
 public:
  // The order matters: in SIGNED_IN_ACTIVE and all later states, the user is signed in.
  enum UserSigninState : int32_t {
    NOT_SIGN_UP,
    SIGNED_OUT_INVALID_SSO,
    SIGNED_OUT_VALID_SSO,  // temporarily, so the refresh token is kept
    SIGNED_IN_ACTIVE,
    SIGNED_IN_REFRESHING_TOKEN,
    SIGNED_IN_NETWORK_DISCONNECTED,  // never reached
    SIGNED_IN_BG,
    SIGNED_IN_WAITING,
    SIGNED_IN_NOT_VALIDATED_ACTIVE,
    SIGNED_IN_NOT_VALIDATED_BG,
  };

  // What an operation requires of the user. Each gate requires more than the one before it.
  enum class Gate { kAnybody, kSignedUp, kSignedInOrTemporarilyOut, kSignedIn, kTokenCached };

  UserContext(int32_t user_id, HulCbMgr& callbacks) : user_id_(user_id), callbacks_(callbacks) {}

  // Reads the files and chooses the first state.
  int32_t Init();
  // Reads the files again if the refresh token could not be read before, and chooses the first
  // state again. Returns false if the token still can't be read.
  bool ReadMissingToken();

  int32_t user_id() const { return user_id_; }
  bool logged_in() const { return logged_in_; }
  bool temporarily_signed_out() const { return state_ == SIGNED_OUT_VALID_SSO; }
  UserData& data() { return data_; }
  const KroYnFixedAccountInfo& account() const { return data_.fixed_account_info(); }

  // ---- Questions about the state
  //
  // Each call first brings the state up to date, since the cached token may have expired.

  // Returns 0 if the user passes, and otherwise NOT_SIGNED_UP, SIGNED_OUT or NOT_CACHED.
  int32_t Pass(Gate gate);
  KroYnSigninState GetSigninState();
  KroYnActiveSigninState GetActiveSigninState();
  int32_t CheckYnState(int32_t flags);

  // Returns null unless a valid token is cached. The grant changes with the next call that stores
  // one or signs the user out.
  const Grant* ValidGrant();
  // Caches the grant, and signs the user in. All callers but the completion of a ticket have
  // checked that the grant is for the user's account.
  int32_t StoreGrant(const Grant& grant);

  // Processes what a service has answered to a request with the cached token. A refused or
  // suspected token is forgotten, unless it is less than half a minute old and has never been
  // accepted: it may not have reached all servers yet. If new tokens are no better, they are kept
  // for ever longer times, up to ten minutes: something else is probably wrong, and the servers
  // must not have to issue a token for each attempt. An accepted token shows that a new one helps,
  // so the next refusal counts as the first again.
  void ReportToken(KroYnManagerTokenVerdict verdict);

  void Signout();
  void TemporarySignout();
  // Signs the user out if that is what the failure of a command means.
  void SignoutIfRefused(int32_t outcome);
  // Returns when a temporarily refused user should be signed in again, or kNever for other users.
  platform::Deadline next_signin() const {
    return temporarily_signed_out() ? signin_retry_.due() : platform::kNever;
  }
  // Signs a temporarily refused user in again if that is due.
  void SigninIfDue();
  // Signs out a user whose single-sign-on token is missing. Their other tokens stay.
  void MarkSsoTokenMissing() { ChangeState(SIGNED_OUT_INVALID_SSO); }

  // Has to be called when the user has logged in at the console. Nothing calls it: nobody logs in
  // while the main processor sleeps.
  void Login();
  // Has to be called when the user has logged out at the console. Nothing calls it: nobody logs in
  // while the main processor sleeps.
  void Logout();

 private:
  // Decides how soon the next token may be dropped.
  class DropPacing {
   public:
    // Returns whether a token may be dropped now. The caller then drops it.
    bool Take();

   private:
    platform::Deadline next_;
    std::chrono::minutes pause_{0};  // between the next drop and the one after it
  };

  void ChooseFirstState();
  bool signed_in() const { return state_ >= SIGNED_IN_ACTIVE; }
  // Changes the state if the cached token has expired. Returns true if a valid token is cached.
  bool RefreshState();
  void ChangeState(UserSigninState state);
  void AnnounceUserState();
  void PrintState() const;
  void AnnounceSignout();

  const int32_t user_id_;
  HulCbMgr& callbacks_;
  UserSigninState state_ = NOT_SIGN_UP;
  bool logged_in_ = false;
  Retry signin_retry_{std::chrono::minutes(1)};
  // Two, so that suspicions never delay the replacement of a token that is certainly refused.
  DropPacing refusals_, suspicions_;
  platform::Deadline token_came_;
  UserData data_;
};

}  // namespace KroYnManager
