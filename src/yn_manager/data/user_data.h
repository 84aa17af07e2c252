// What the user's files and the online service have reported about one user's account. It has no
// lock: its owner makes one call at a time.
//
// For a user without an account id, the functions with a result code return
// KRO_YN_MANAGER_ERROR_NO_ACCOUNT. For a user without a refresh token, those for tokens and the
// ticket return KRO_YN_MANAGER_ERROR_SIGNED_OUT. This includes SetRefreshToken, which only replaces
// a token: the first one always comes from the user's file. The comments below omit the prefix
// KRO_YN_MANAGER_ERROR_.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/clock.h"
#include "yn_manager/data/grant.h"
#include "yn_manager/data/user_data_store.h"

namespace KroYnManager {

class UserData {
 public:
  // Shows whether a cached item can be used. It is treated as expired from ten minutes before its
  // expiry.
  enum DataState : int32_t { kValid = 0, kExpired = 1, kNotCached = 2 };

  // Reads the user's files. If a file can't be read, the call still succeeds, and the file's
  // contents are not cached.
  int32_t Init(int32_t user_id);
  // Returns true if the file with the refresh token could not be read, but may be readable later.
  bool misses_token() const { return misses_token_; }
  // Reads the files again.
  void ReadFiles();

  // Returns 0 for a user without an account.
  uint64_t account_id() const { return account_id_; }
  int32_t CheckAccountId(uint64_t account_id) const;
  // Only the account id is set until a file or the server has supplied the rest.
  const KroYnFixedAccountInfo& fixed_account_info() const { return grant_.fixed; }
  bool has_account_data() const { return has_account_data_; }
  const KroYnLanguageCode& last_account_language() const { return language_; }

  // Reads the service environment that the refresh token is for. Returns NOT_AVAILABLE if it is
  // unknown.
  int32_t GetYnEnv(KroYnManagerYnEnv& environment) const;
  // Returns OTHER_ENVIRONMENT unless the token is for the console's environment.
  int32_t CheckYnEnv() const;
  // Returns OTHER_ENVIRONMENT if the token is for an environment other than the console's. If the
  // token's environment is unknown, the user may still sign in, and the result is 0.
  int32_t CanSignin() const;

  // Returns null if there is none.
  const KroYnAccessToken* refresh_token() const;
  int32_t SetRefreshToken(const KroYnAccessToken& token);
  void DestroyRefreshToken();

  // Returns the DataState of grant(), or an error code if this user can't have a token.
  int32_t GetAccessTokenState();
  const Grant& grant() const { return grant_; }
  // Stores the token's expiry as a time of the monotonic clock, which doesn't change when somebody
  // sets the time of day. If the network clock can't be read, the token is treated as expired.
  int32_t SetAccessToken(const Grant& grant);
  void DestroyAccessToken();

  // Returns null unless there is a valid ticket. One that has expired is dropped.
  const Ticket* GetTicket();
  // Stores the ticket's expiry in the same way as a token's.
  int32_t SetTicket(const Ticket& ticket);

  void DestroyAccessTokenAndTicket();

  // Always fails, because a new account belongs in a file that this process can't write
  // (user_data_store.h). Returns ALREADY_BOUND if the user has another account, and otherwise
  // INTERNAL.
  int32_t BindAccount(uint64_t account_id) const;
  // Always fails, because the token belongs in a file that this process can't write
  // (user_data_store.h). Before it fails, it stores the user's id and the console's environment in
  // this object.
  int32_t SetSsoToken(const KroYnId& yn_id);

 private:
  int32_t CheckSignedIn() const;

  UserDataStore store_;
  uint64_t account_id_ = 0;
  bool has_account_data_ = false;
  KroYnLanguageCode language_ = {};
  KroYnManagerYnEnv environment_ = {};
  KroYnAccessToken refresh_token_ = {};  // empty if there is none
  bool misses_token_ = false;
  Grant grant_ = {};
  // The time until which the access token can be used. Empty if none is cached.
  std::optional<platform::Deadline> access_token_limit_;
  Ticket ticket_ = {};
  // The time until which the ticket can be used. Empty if none is cached.
  std::optional<platform::Deadline> ticket_limit_;
};

}  // namespace KroYnManager
