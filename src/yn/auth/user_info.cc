// Reads user information. Most members have an older name and a newer one; these are the newer
// ones:
//
//   {"accountId":"81985529216486895", "mAccountId":"m-0001", "onlineId":"Alice_01",
//    "communityDomain":"ab", "region":"GB", "language":"en", "age":30, "dateOfBirth":"1990-07-05",
//    "subaccount":false,
//    "parentalControl":{"RestrictChat":false, "RestrictUGM":true, "RestrictStoreContent":false}}
//
// A refusal looks like this:
//
//   {"error":{"code":2110, "messageKey":"...", "message":"..."}}

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>

#include "base/any_null.h"
#include "base/text.h"
#include "platform/deployment.h"
#include "yn/auth/account_client.h"
#include "yn/auth/exchange/request_object.h"
#include "yn/auth/hosts.h"
#include "yn/ynext/json/server_error.h"

namespace kro::yn::auth {
namespace {

bool Is(std::string_view text, auto... names) {
  return (base::EqualIgnoringCase(text, names) || ...);
}

// Reads a date: three groups of up to four digits, with anything between them.
KroYnDate ParseDate(std::string_view text) {
  constexpr char kDigits[] = "0123456789";
  text = text.substr(0, 31);
  const auto take_group = [&] {
    text.remove_prefix(std::min(text.find_first_of(kDigits), text.size()));
    const std::string_view group =
        text.substr(0, std::min<size_t>(text.find_first_not_of(kDigits), 4));
    text.remove_prefix(group.size());
    return LeadingNumber(group);
  };
  return {static_cast<uint16_t>(take_group()), static_cast<uint8_t>(take_group()),
          static_cast<uint8_t>(take_group())};
}

// Returns the result code for a refusal. The server for user information has error codes of its
// own.
int32_t RefusalCode(const KroYnAuthCoreServerError& error) {
  if (error.http_status == 410) return KRO_YN_AUTH_ERROR_SERVICE_END;
  if (error.http_status == 503) return KRO_YN_AUTH_ERROR_SERVICE_DOWN;
  if (error.has_detail && error.code != -1) return ServerErrorOfCode(error.code);
  return kroYnServerErrorJsonGetErrorCode(error.http_status, nullptr, 0);
}

void NoteRefusal(const Member& member, KroYnAuthCoreServerError& error) {
  if (member.name == (member.in_root ? "error_code" : "code")) {
    error.code = LeadingNumber(member.text);
    error.is_error = 1;
  } else if (member.name == (member.in_root ? "error_description" : "message")) {
    base::CopyTerminated(error.description, member.text);
  } else if (member.name == "messageKey" && !member.in_root) {
    base::CopyTerminated(error.key, member.text);
  } else {
    return;
  }
  if (!member.in_root) error.has_detail = 1;
}

class UserInfo {
 public:
  int32_t Take(const Member& member, KroYnAuthCoreServerError& error) {
    found_ |= member.in_root ? TakeIdentity(member) | TakeDetail(member) : TakeRestriction(member);
    NoteRefusal(member, error);
    return 0;
  }

  bool HasIdentity() const { return Has(kAccountId | kDomain | kRegion | kOnlineId); }
  // Returns true if nothing is missing. Only the newer form of the answer has a date of birth and
  // says whether the account is a sub-account. That form also needs an mAccountId.
  bool IsComplete() const {
    return HasIdentity() && Has(kLanguage | kAge | kChat | kUgc | kContent) &&
           (Has(kMAccountId) || !Has(kDateOfBirth | kSubAccount));
  }

  void CopyTo(KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
              KroYnParentalControlInfo* parental) const {
    if (fixed != nullptr) *fixed = fixed_;
    if (variable != nullptr) *variable = variable_;
    if (parental != nullptr) *parental = parental_;
  }

 private:
  enum Found : uint32_t {
    kNothing = 0,
    kAccountId = 1 << 0,
    kDomain = 1 << 1,
    kRegion = 1 << 2,
    kOnlineId = 1 << 3,
    kLanguage = 1 << 4,
    kAge = 1 << 5,
    kChat = 1 << 6,
    kUgc = 1 << 7,
    kContent = 1 << 8,
    kMAccountId = 1 << 9,
    kDateOfBirth = 1 << 10,
    kSubAccount = 1 << 11,
  };

  bool Has(uint32_t members) const { return (found_ & members) == members; }

  Found TakeIdentity(const Member& member) {
    const std::string_view name = member.name, text = member.text;
    KroYnId& id = fixed_.yn_id;
    if (Is(name, "account_id", "accountId")) {
      fixed_.account_id = member.Unsigned();
      return kAccountId;
    }
    if (Is(name, "domain", "communityDomain") && text.size() >= 2) {
      text.copy(id.domain, 2);
      return kDomain;
    }
    if (Is(name, "country_code", "region") && text.size() >= 2) {
      for (const int i : {0, 1}) {
        fixed_.country.text[i] = id.domain[2 + i] = std::tolower(static_cast<uint8_t>(text[i]));
      }
      return kRegion;
    }
    if (Is(name, "online_id", "onlineId")) {
      base::CopyPadded(id.handle.data, text);
      id.valid = 1;
      kroYnSetPlatformType(&id, KRO_YN_PLATFORM_TYPE_KX9);
      return kOnlineId;
    }
    return kNothing;
  }

  Found TakeDetail(const Member& member) {
    const std::string_view name = member.name, text = member.text;
    if (Is(name, "mAccountId")) {
      base::CopyTerminated(fixed_.m_account_id.text, text);
      return kMAccountId;
    }
    if (Is(name, "language")) {
      base::CopyTerminated(variable_.language.text, text.substr(0, 5));
      return kLanguage;
    }
    if (Is(name, "age")) {
      variable_.age = static_cast<uint8_t>(LeadingNumber(text));
      return kAge;
    }
    if (name == "dateOfBirth") {
      fixed_.date_of_birth = ParseDate(text);
      return kDateOfBirth;
    }
    if (Is(name, "subaccount")) {
      fixed_.is_sub_account = member.is_true || Is(text, "true");
      return kSubAccount;
    }
    return kNothing;
  }

  Found TakeRestriction(const Member& member) {
    const auto set = [&](uint8_t& restriction, Found found) {
      restriction = member.is_true || Is(member.text, "true", "yes");
      return found;
    };
    if (Is(member.name, "chatRestriction", "RestrictChat")) {
      return set(parental_.chat_restriction, kChat);
    }
    if (Is(member.name, "ugcRestriction", "RestrictUGM")) {
      return set(parental_.ugc_restriction, kUgc);
    }
    if (Is(member.name, "contentRestriction", "RestrictStoreContent")) {
      return set(parental_.content_restriction, kContent);
    }
    return kNothing;
  }

  uint32_t found_ = 0;
  KroYnFixedAccountInfo fixed_ = {};
  KroYnVariableAccountInfo variable_ = {};
  KroYnParentalControlInfo parental_ = {};
};

int32_t Fetch(Request& request, std::string_view token, KroYnAuthCoreServerError* server_error,
              UserInfo& info) {
  const auto read = [&](Answer& answer) {
    const int32_t result =
        answer.ReadJson([&](const Member& member) { return info.Take(member, answer.error); });
    if (result < 0) return result;
    return answer.error.is_error ? RefusalCode(answer.error) : answer.Finish(info.IsComplete());
  };
  if (kroYnAuthTokenIsRcHulUserInfo()) {
    const auto address = platform::DeployedHost("user_info_rc_address");
    if (!address) return KRO_YN_AUTH_ERROR_NO_HOST;
    return request.Perform({.host = kroYnAuthTokenGetRcHulUserInfoFqdn,
                            .path = "/regcam/api/v1/users/me/info",
                            .query = {{"accessToken", token}},
                            .headers = {{"Host", address->c_str()}}},
                           server_error, read);
  }
  char bearer[sizeof "Bearer " + sizeof(KroYnAccessToken::text)];
  snprintf(bearer, sizeof bearer, "Bearer %.*s", static_cast<int>(token.size()), token.data());
  return request.Perform({.host = kroYnAuthTokenGetUserInfoFqdn,
                          .path = "/vl/api/v1/users/me/info",
                          .headers = {{"Authorization", bearer}}},
                         server_error, read);
}

}  // namespace
}  // namespace kro::yn::auth

using namespace kro::yn::auth;

int32_t kroYnAuthCoreUserInfo(KroYnAuthCoreRequest* request, const KroYnAccessToken* access_token,
                              const KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed,
                              KroYnVariableAccountInfo* variable,
                              KroYnParentalControlInfo* parental,
                              KroYnAuthCoreServerError* server_error) {
  if (base::AnyNull(request, access_token, id_token)) return KRO_YN_ERROR_INVALID_ARGUMENT;
  UserInfo info;
  const int32_t result = Fetch(*request, base::FieldText(access_token->text), server_error, info);
  if (result >= 0) info.CopyTo(fixed, variable, parental);
  return result;
}

int32_t kroYnAuthCoreParseJsonUserInfo(const char* text, uint32_t max_length,
                                       KroYnFixedAccountInfo* fixed,
                                       KroYnVariableAccountInfo* variable,
                                       KroYnParentalControlInfo* parental) {
  if (text == nullptr || max_length == 0) return KRO_YN_ERROR_INVALID_ARGUMENT;
  UserInfo info;
  KroYnAuthCoreServerError error = {};
  error.http_status = 200;
  MemberParser parser([&](const Member& member) { return info.Take(member, error); });
  parser.Feed({text, strnlen(text, max_length)});  // a text that ends early may still hold enough
  if (error.is_error) return RefusalCode(error);
  if (!info.HasIdentity()) return KRO_YN_AUTH_ERROR_BAD_ANSWER;
  info.CopyTo(fixed, variable, parental);
  return 0;
}
