#include "yn_manager/data/user_data.h"

#include "base/text.h"
#include "platform/errors.h"
#include "system/kernel/error.h"
#include "system/rtc/rtc.h"
#include "yn/auth/ticket.h"
#include "yn/ynext/util/settings.h"
#include "yn_manager/data/yn_manager_error.h"

namespace KroYnManager {
namespace {

constexpr int64_t kMarginMinutes = 10;

bool Lasts(KroRtcTick expiry) {
  KroRtcTick soon;
  return kroRtcGetCurrentNetworkTick(&soon) >= 0 &&
         kroRtcTickAddMinutes(&soon, &soon, kMarginMinutes) >= 0 && soon <= expiry;
}

}  // namespace

int32_t UserData::Init(int32_t user_id) {
  if (const int32_t result = store_.Init(user_id); result < 0) return result;
  account_id_ = store_.LoadAccountId();
  ReadFiles();
  return 0;
}

void UserData::ReadFiles() {
  KroYnManagerYnEnv environment;
  const int32_t result = store_.LoadRefreshTokenData(refresh_token_, environment);
  if (result >= 0 && refresh_token()) environment_ = environment;
  misses_token_ = account_id_ != 0 && result < 0 && result != kroKernelError(platform::kNoEntry);

  if (has_account_data_) return;
  // The account id in the file isn't compared with the user's: the first answer of the server will
  // be.
  has_account_data_ =
      store_.LoadAccountData(grant_.fixed, language_) >= 0 && grant_.fixed.account_id != 0;
  if (!has_account_data_) {
    grant_.fixed.account_id = account_id_;
    grant_.fixed.yn_id = {};
  }
}

int32_t UserData::CheckAccountId(uint64_t account_id) const {
  if (account_id_ == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT;
  return account_id == account_id_ ? 0 : KRO_YN_MANAGER_ERROR_OTHER_ACCOUNT;
}

int32_t UserData::GetYnEnv(KroYnManagerYnEnv& environment) const {
  if (account_id_ == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT;
  if (environment_.name[0] == '\0') return KRO_YN_MANAGER_ERROR_NOT_AVAILABLE;
  environment = environment_;
  return 0;
}

int32_t UserData::CheckYnEnv() const {
  const int32_t result = CanSignin();
  return result == 0 && environment_.name[0] == '\0' ? KRO_YN_MANAGER_ERROR_OTHER_ENVIRONMENT
                                                     : result;
}

int32_t UserData::CanSignin() const {
  char console[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(console); result < 0) return result;
  return environment_.name[0] == '\0' || base::EqualIgnoringCase(environment_.name, console)
             ? 0
             : KRO_YN_MANAGER_ERROR_OTHER_ENVIRONMENT;
}

const KroYnAccessToken* UserData::refresh_token() const {
  return refresh_token_.text[0] == '\0' ? nullptr : &refresh_token_;
}

int32_t UserData::SetRefreshToken(const KroYnAccessToken& token) {
  if (const int32_t result = CheckSignedIn(); result < 0) return result;
  refresh_token_ = token;
  store_.StoreRefreshTokenData();
  return 0;
}

void UserData::DestroyRefreshToken() {
  misses_token_ = false;
  if (CheckSignedIn() == 0) SetRefreshToken({});
}

int32_t UserData::GetAccessTokenState() {
  if (const int32_t result = CheckSignedIn(); result < 0) return result;
  if (access_token_state_ == kValid && !Lasts(grant_.access_token.expires)) {
    access_token_state_ = kExpired;
  }
  return access_token_state_;
}

int32_t UserData::SetAccessToken(const Grant& grant) {
  if (const int32_t result = CheckSignedIn(); result < 0) return result;
  grant_ = grant;
  access_token_state_ = kValid;
  has_account_data_ = true;
  language_ = grant.variable.language;
  return 0;
}

const Ticket* UserData::GetTicket() {
  KroRtcTick expiry;
  const bool valid = CheckSignedIn() == 0 && ticket_.size != 0 &&
                     kroYnTicketParserGetExpireTime(ticket_.bytes, ticket_.size, &expiry) >= 0 &&
                     Lasts(expiry);
  if (!valid) ticket_.size = 0;
  return valid ? &ticket_ : nullptr;
}

int32_t UserData::SetTicket(const Ticket& ticket) {
  const int32_t result = CheckSignedIn();
  if (result >= 0) ticket_ = ticket;
  return result;
}

void UserData::DestroyAccessTokenAndTicket() {
  access_token_state_ = kNotCached;
  grant_.access_token = {};
  grant_.id_token = {};
  ticket_ = {};
}

int32_t UserData::BindAccount(uint64_t account_id) const {
  if (account_id_ != 0 && account_id != account_id_) return KRO_YN_MANAGER_ERROR_ALREADY_BOUND;
  return KRO_YN_MANAGER_ERROR_INTERNAL;
}

int32_t UserData::SetSsoToken(const KroYnId& yn_id) {
  if (account_id_ == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT;
  if (const int32_t result = kroYnUtilGetEnv(environment_.name); result < 0) return result;
  if (!has_account_data_) grant_.fixed.yn_id = yn_id;
  return KRO_YN_MANAGER_ERROR_INTERNAL;
}

int32_t UserData::CheckSignedIn() const {
  if (account_id_ == 0) return KRO_YN_MANAGER_ERROR_NO_ACCOUNT;
  return refresh_token() == nullptr ? KRO_YN_MANAGER_ERROR_SIGNED_OUT : 0;
}

}  // namespace KroYnManager
