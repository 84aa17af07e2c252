// One local user's sign-in state, and their cached data. It has no lock: every call is made under
// the login service's lock. The events of a change are only queued here.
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
  // The order counts: from SIGNED_IN_ACTIVE on the user is signed in.
  enum UserSigninState : int32_t {
    NOT_SIGN_UP,
    SIGNED_OUT_INVALID_SSO,
    SIGNED_OUT_VALID_SSO,  // temporarily, so the refresh token is kept
    SIGNED_IN_ACTIVE,
    SIGNED_IN_REFRESHING_TOKEN,
    SIGNED_IN_NETWORK_DISCONNECTED,  // nothing leads here
    SIGNED_IN_BG,
    SIGNED_IN_WAITING,
    SIGNED_IN_NOT_VALIDATED_ACTIVE,
    SIGNED_IN_NOT_VALIDATED_BG,
  };

  // What an operation asks of the user. Each gate asks for more than the one before.
  enum class Gate { kAnybody, kSignedUp, kSignedInOrTemporarilyOut, kSignedIn, kTokenCached };

  UserContext(int32_t user_id, HulCbMgr& callbacks) : user_id_(user_id), callbacks_(callbacks) {}

  // Reads the files and chooses the first state.
  int32_t Init();
  // Reads the files again if the refresh token could not be read before, and chooses the state
  // anew. Returns false if the token still can't be read.
  bool ReadMissingToken();

  int32_t user_id() const { return user_id_; }
  bool logged_in() const { return logged_in_; }
  bool temporarily_signed_out() const { return state_ == SIGNED_OUT_VALID_SSO; }
  UserData& data() { return data_; }
  const KroYnFixedAccountInfo& account() const { return data_.fixed_account_info(); }

  // ---- Questions about the state
  //
  // Each call first brings the state up to date, since the cached token may have expired.

  // Returns 0 if the user passes, and else NOT_SIGNED_UP, SIGNED_OUT or NOT_CACHED.
  int32_t Pass(Gate gate);
  KroYnSigninState GetSigninState();
  KroYnActiveSigninState GetActiveSigninState();
  int32_t CheckYnState(int32_t flags);

  // Returns null unless a valid token is cached. The grant changes with the next call that stores
  // one or signs the user out.
  const Grant* ValidGrant();
  // Caches the grant, with which the user is signed in. The caller has checked whose account it is.
  int32_t StoreGrant(const Grant& grant);

  void Signout();
  void TemporarySignout();
  // Signs the user out if that is what the failure of a command means.
  void SignoutIfRefused(int32_t outcome);
  // Returns when a user whom the service has refused for now is to be signed in again.
  platform::Deadline next_signin() const {
    return temporarily_signed_out() ? signin_retry_.due() : platform::kNever;
  }
  // Signs such a user in again if it is time.
  void SigninIfDue();
  // Signs out a user who turns out to lack the single-sign-on token. Their other tokens stay.
  void MarkSsoTokenMissing() { ChangeState(SIGNED_OUT_INVALID_SSO); }

  // Notes that the user has logged in at the console. Nothing calls it: nobody logs in while the
  // main processor sleeps.
  void Login();
  // Notes that the user has logged out at the console. Nothing calls it: nobody logs in while the
  // main processor sleeps.
  void Logout();

 private:
  void ChooseFirstState();
  bool signed_in() const { return state_ >= SIGNED_IN_ACTIVE; }
  // Follows the cache: if its token has expired, the state changes. Returns true if a valid token
  // is cached.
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
  UserData data_;
};

}  // namespace KroYnManager
