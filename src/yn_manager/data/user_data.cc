#include "yn_manager/data/user_data.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "platform/errors.h"
#include "system/kernel/error.h"
#include "system/rtc/rtc.h"
#include "yn/auth/ticket.h"
#include "yn/ynext/util/settings.h"
#include "yn_manager/data/yn_manager_error.h"

namespace KroYnManager {
namespace {

constexpr std::chrono::minutes kMargin{10};

// Returns whether a file that couldn't be read may be readable later. A missing or damaged one
// can't: only the main system writes it, and this process doesn't run while that does.
bool MayBeReadLater(int32_t result) {
  constexpr int32_t kLasting[] = {KRO_YN_MANAGER_ERROR_FILE_SIZE, KRO_YN_MANAGER_ERROR_FILE_DIGEST,
                                  KRO_YN_MANAGER_ERROR_FILE_VERSION,
                                  kroKernelError(platform::kNoEntry)};
  return result < 0 && std::ranges::find(kLasting, result) == std::end(kLasting);
}

// Returns the time until which something that expires at `expiry` is used.
platform::Deadline LimitOf(KroRtcTick expiry) {
  KroRtcTick now;
  if (kroRtcGetCurrentNetworkTick(&now) < 0) return platform::Now();
  return platform::After(std::chrono::microseconds(static_cast<int64_t>(expiry - now))) - kMargin;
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
  misses_token_ = account_id_ != 0 && MayBeReadLater(result);

  if (has_account_data_) return;
  KroYnFixedAccountInfo account;
  KroYnLanguageCode language;
  // A file about another account is treated as missing. Otherwise the user would get somebody
  // else's online id.
  if (store_.LoadAccountData(account, language) >= 0 && CheckAccountId(account.account_id) == 0) {
    has_account_data_ = true;
    grant_.fixed = account;
    language_ = language;
  } else {
    grant_.fixed.account_id = account_id_;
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
  if (!access_token_limit_) return kNotCached;
  return platform::Now() < *access_token_limit_ ? kValid : kExpired;
}

int32_t UserData::SetAccessToken(const Grant& grant) {
  if (const int32_t result = CheckSignedIn(); result < 0) return result;
  const KroYnMAccountId known = grant_.fixed.m_account_id;
  grant_ = grant;
  // The service may leave this id out. The known one stays valid.
  if (grant_.fixed.m_account_id.text[0] == '\0') grant_.fixed.m_account_id = known;
  access_token_limit_ = LimitOf(grant.access_token.expires);
  has_account_data_ = true;
  language_ = grant.variable.language;
  return 0;
}

const Ticket* UserData::GetTicket() {
  const bool valid = CheckSignedIn() == 0 && ticket_limit_ && platform::Now() < *ticket_limit_;
  if (!valid) ticket_limit_.reset();
  return valid ? &ticket_ : nullptr;
}

int32_t UserData::SetTicket(const Ticket& ticket) {
  if (const int32_t result = CheckSignedIn(); result < 0) return result;
  ticket_ = ticket;
  KroRtcTick expiry;
  const bool ends = kroYnTicketParserGetExpireTime(ticket.bytes, ticket.size, &expiry) >= 0;
  ticket_limit_ = ends ? LimitOf(expiry) : platform::Now();
  return 0;
}

void UserData::DestroyAccessToken() {
  access_token_limit_.reset();
  grant_.access_token = {};
  grant_.id_token = {};
}

void UserData::DestroyAccessTokenAndTicket() {
  DestroyAccessToken();
  ticket_limit_.reset();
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
