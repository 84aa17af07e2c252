// What the files and the online service have said of one user's account. It has no lock: its owner
// serialises the calls.
//
// Without an account id a call that returns a code gives NO_ACCOUNT. Those about tokens and the
// ticket then give SIGNED_OUT unless there is a refresh token, and only Init can bring one.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "yn_manager/data/user_data_store.h"

namespace KroYnManager {

// What one exchange for an access token brings.
struct Grant {
  KroYnAccessToken access_token;
  KroYnIdToken id_token;
  KroYnFixedAccountInfo fixed;
  KroYnVariableAccountInfo variable;
  KroYnParentalControlInfo parental;
};

class UserData {
 public:
  // The results of a read that is not refused. An item expires ten minutes before its time on the
  // network clock, and when that clock cannot be read; it stays expired.
  enum DataState : int32_t { kValid = 0, kExpired = 1, kNotCached = 2 };

  // A file that cannot be read leaves its items uncached, and is no failure.
  int32_t Init(int32_t user_id);

  // 0 for none.
  uint64_t account_id() const { return account_id_; }
  int32_t CheckAccountId(uint64_t account_id) const;
  // Until a file or the server has given them, only the account id is set.
  const KroYnFixedAccountInfo& fixed_account_info() const { return grant_.fixed; }
  bool has_account_data() const { return has_account_data_; }
  const KroYnLanguageCode& last_account_language() const { return language_; }

  // The environment that the refresh token is for; NOT_AVAILABLE when none is known.
  int32_t GetYnEnv(KroYnManagerYnEnv& environment) const;
  // OTHER_ENVIRONMENT unless it is the console's. CanSignin also lets none pass.
  int32_t CheckYnEnv() const;
  int32_t CanSignin() const;

  // Null when there is none.
  const KroYnAccessToken* refresh_token() const;
  int32_t SetRefreshToken(const KroYnAccessToken& token);
  void DestroyRefreshToken();

  // A DataState, which also holds for the rest of `grant()`, or a refusal.
  int32_t GetAccessTokenState();
  const Grant& grant() const { return grant_; }
  int32_t SetAccessToken(const Grant& grant);

  // kValid, kNotCached or a refusal. An expired ticket is dropped.
  int32_t GetTicket(std::span<const char>& ticket);
  int32_t SetTicket(std::span<const char> ticket);

  void DestroyAccessTokenAndTicket();

  // These two belong in the file that is out of reach (user_data_store.h), so they end in INTERNAL
  // at best. Binding changes nothing; the other takes the id and the console's environment.
  int32_t BindAccount(uint64_t account_id) const;
  int32_t SetSsoToken(const KroYnId& yn_id);

 private:
  int32_t CheckSignedIn() const;

  UserDataStore store_;
  uint64_t account_id_ = 0;
  bool has_account_data_ = false;
  KroYnLanguageCode language_ = {};
  KroYnManagerYnEnv environment_ = {};
  KroYnAccessToken refresh_token_ = {};  // empty: none
  DataState access_token_state_ = kNotCached;
  Grant grant_ = {};
  uint32_t ticket_size_ = 0;  // 0: none
  std::array<char, KRO_YN_MANAGER_TICKET_CAPACITY> ticket_ = {};
};

}  // namespace KroYnManager
