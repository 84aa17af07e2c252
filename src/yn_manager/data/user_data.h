// What the files and the online service have said of one user's account. It has no lock: its owner
// makes one call at a time.
//
// A call that returns a code gives KRO_YN_MANAGER_ERROR_NO_ACCOUNT for a user without an account
// id. If it is about a token or the ticket, it gives KRO_YN_MANAGER_ERROR_SIGNED_OUT for a user
// without a refresh token. So the first refresh token can only come from the user's file. The
// comments below leave out the beginning that all these codes have.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/clock.h"
#include "yn_manager/data/grant.h"
#include "yn_manager/data/user_data_store.h"

namespace KroYnManager {

class UserData {
 public:
  // Tells whether a cached item can be used. It counts as expired ten minutes before its end.
  enum DataState : int32_t { kValid = 0, kExpired = 1, kNotCached = 2 };

  // Reads the user's files. One that can't be read is no failure: what it holds is not cached.
  int32_t Init(int32_t user_id);
  // Tells whether the file with the refresh token could not be read, but may be readable later.
  bool misses_token() const { return misses_token_; }
  // Reads the files once more.
  void ReadFiles();

  // Returns 0 for a user without an account.
  uint64_t account_id() const { return account_id_; }
  int32_t CheckAccountId(uint64_t account_id) const;
  // Only the account id is set until a file or the server has told the rest.
  const KroYnFixedAccountInfo& fixed_account_info() const { return grant_.fixed; }
  bool has_account_data() const { return has_account_data_; }
  const KroYnLanguageCode& last_account_language() const { return language_; }

  // Gives the service environment that the refresh token is for, or NOT_AVAILABLE.
  int32_t GetYnEnv(KroYnManagerYnEnv& environment) const;
  // Gives OTHER_ENVIRONMENT unless the token is for the console's environment.
  int32_t CheckYnEnv() const;
  // Gives OTHER_ENVIRONMENT if the token is for another environment than the console's. If no
  // environment is known, the user may still sign in, and the result is 0.
  int32_t CanSignin() const;

  // Returns null when there is none.
  const KroYnAccessToken* refresh_token() const;
  int32_t SetRefreshToken(const KroYnAccessToken& token);
  void DestroyRefreshToken();

  // Returns a DataState for all of grant(), or the code that says why there can be no token.
  int32_t GetAccessTokenState();
  const Grant& grant() const { return grant_; }
  // Keeps the token's end on the monotonic clock, so that no change of the time of day moves it. If
  // the network clock can't be read, the token counts as expired.
  int32_t SetAccessToken(const Grant& grant);
  void DestroyAccessToken();

  // Returns null unless there is a valid ticket. One that has expired is dropped.
  const Ticket* GetTicket();
  // Keeps the ticket's end in the same way as a token's.
  int32_t SetTicket(const Ticket& ticket);

  void DestroyAccessTokenAndTicket();

  // Always fails, because a new account belongs in a file that this process can't write
  // (user_data_store.h). The result is ALREADY_BOUND if the user has another account, and else
  // INTERNAL.
  int32_t BindAccount(uint64_t account_id) const;
  // Always fails, because the token belongs in a file that this process can't write
  // (user_data_store.h). But the user's id and the console's environment are stored first.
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
  // Until when the access token can be used. There is no value while none is cached.
  std::optional<platform::Deadline> access_token_limit_;
  Ticket ticket_ = {};
  // Until when the ticket can be used. There is no value while none is cached.
  std::optional<platform::Deadline> ticket_limit_;
};

}  // namespace KroYnManager
