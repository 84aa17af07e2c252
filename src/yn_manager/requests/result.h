// What an operation leaves on its request. Each type of result carries its own few items, all zeros
// at first, and an item is asked for by its C++ type:
//
//   auto result = KroYnManager::NewResult<KroYnManagerCoreResultUpdateAccessToken>();
//   result->Get<KroYnAccessToken>() = cached;     // the type is known to carry one
//   any_result.CopyTo(access_token);              // if it carries one, and the pointer is not null
//
// A result has no lock: it is its maker's until it is attached, and the request list's afterwards.
#pragma once

#include <cstdint>
#include <memory>

#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn/ynext/memory/object.h"
#include "yn_manager/data/memory.h"
#include "yn_manager/data/records.h"

enum KroYnManagerCoreResultType : int32_t {
  KRO_YN_MANAGER_CORE_RESULT_BIND = 1,
  KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN = 2,
  KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET = 3,
  KRO_YN_MANAGER_CORE_RESULT_UPDATE_TICKET = 4,
  KRO_YN_MANAGER_CORE_RESULT_VALIDATE_CREDENTIAL = 5,
  KRO_YN_MANAGER_CORE_RESULT_VALIDATE_QR_CODE_SESSION = 6,
  KRO_YN_MANAGER_CORE_RESULT_CHECK_SIGNIN = 7,
  KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE = 8,
  KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE_REDIRECT = 9,
  KRO_YN_MANAGER_CORE_RESULT_GET_APP_ACCESS_TOKEN = 10,
  KRO_YN_MANAGER_CORE_RESULT_GET_TITLE_TOKEN = 13,  // never made on the coprocessor
  KRO_YN_MANAGER_CORE_RESULT_CHECK_SYSTEM_UPDATE = 14,
  KRO_YN_MANAGER_CORE_RESULT_CHECK_TITLE_PATCH = 15,
  KRO_YN_MANAGER_CORE_RESULT_PF_AUTH = 16,
  KRO_YN_MANAGER_CORE_RESULT_LOGIN_REQUEST = 17,
};

namespace KroYnManager {

// The items that are not simply a record of the platform library.

template <typename Record>
struct Marked {
  bool is_set;
  Record value;
};
using SsoToken = Marked<KroYnSsoToken>;
using RefreshToken = Marked<KroYnAccessToken>;
using Email = Marked<KroYnLoginId>;

struct Ticket {
  uint32_t size;
  uint8_t bytes[KRO_YN_MANAGER_TICKET_CAPACITY];
};

struct Location {
  kro::yn::Buffer text;
  uint32_t capacity = 0;
};

struct SystemUpdate {
  bool required = false;
  KroYnManagerSystemUpdateLevel level = KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_NONE;
};

struct TitlePatch {
  bool first;
  bool second;
};

template <typename Item>
struct Carries {
  Item item = {};
};

}  // namespace KroYnManager

class KroYnManagerCoreResult : public kro::yn::Object {
 public:
  // Null when this type of result has no such item.
  template <typename Item>
  Item* Find() {
    auto* carrier = dynamic_cast<KroYnManager::Carries<Item>*>(this);
    return carrier == nullptr ? nullptr : &carrier->item;
  }

  // Those of the items that the result has and the caller asks for.
  template <typename... Items>
  void CopyTo(Items*... outputs) {
    ((outputs != nullptr && Find<Items>() != nullptr ? void(*outputs = *Find<Items>()) : void()),
     ...);
  }

  const KroYnManagerCoreResultType type;
  KroYnManagerServerError server_error = {};  // of the operation's last exchange

 protected:
  explicit KroYnManagerCoreResult(KroYnManagerCoreResultType its_type) : type(its_type) {}
};

namespace KroYnManager {

template <KroYnManagerCoreResultType kType, typename... Items>
class ResultOf final : public KroYnManagerCoreResult, public Carries<Items>... {
 public:
  ResultOf() : KroYnManagerCoreResult(kType) {}

  template <typename Item>
  Item& Get() {
    return Carries<Item>::item;
  }

  // The server's error, and the items that both have.
  void CopyFrom(KroYnManagerCoreResult& other) {
    server_error = other.server_error;
    other.CopyTo(&Get<Items>()...);
  }
};

// The tokens and the account that one grant brings, and more.
template <KroYnManagerCoreResultType kType, typename... More>
using AccountResult = ResultOf<kType, KroYnAccessToken, KroYnIdToken, KroYnFixedAccountInfo,
                               KroYnVariableAccountInfo, KroYnParentalControlInfo, More...>;

// In the manager's heap; null when that is full.
template <typename Result>
std::unique_ptr<Result> NewResult() {
  return std::unique_ptr<Result>(new (Allocator()) Result);
}

}  // namespace KroYnManager

// clang-format off
using KroYnManagerCoreResultBind = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_BIND, KroYnManager::SsoToken>;
using KroYnManagerCoreResultUpdateAccessToken = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN, KroYnManager::RefreshToken>;
using KroYnManagerCoreResultUpdateAccessTokenAndTicket = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET, KroYnManager::Ticket>;
using KroYnManagerCoreResultUpdateTicket = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_UPDATE_TICKET, KroYnManager::Ticket>;
using KroYnManagerCoreResultValidateCredential = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_VALIDATE_CREDENTIAL, KroYnManager::SsoToken,
    KroYnManager::RefreshToken>;
using KroYnManagerCoreResultValidateQrCodeSession = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_VALIDATE_QR_CODE_SESSION, KroYnManager::SsoToken,
    KroYnManager::RefreshToken>;
using KroYnManagerCoreResultCheckSignin = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_CHECK_SIGNIN, KroYnManager::RefreshToken>;
using KroYnManagerCoreResultGetAuthorizationCode = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE, KroYnAuthorizationCode>;
using KroYnManagerCoreResultGetAuthorizationCodeRedirect = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE_REDIRECT, KroYnManager::Location>;
using KroYnManagerCoreResultGetAppAccessToken = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_GET_APP_ACCESS_TOKEN, KroYnAccessToken, KroYnIdToken>;
using KroYnManagerCoreResultCheckSystemUpdate = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_CHECK_SYSTEM_UPDATE, KroYnManager::SystemUpdate>;
using KroYnManagerCoreResultCheckTitlePatch = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_CHECK_TITLE_PATCH, KroYnManager::TitlePatch>;
using KroYnManagerCoreResultPfAuth = KroYnManager::ResultOf<
    KRO_YN_MANAGER_CORE_RESULT_PF_AUTH>;
using KroYnManagerCoreResultLoginRequest = KroYnManager::AccountResult<
    KRO_YN_MANAGER_CORE_RESULT_LOGIN_REQUEST, KroYnManager::SsoToken, KroYnAuthorizationCode,
    KroYnManager::RefreshToken, KroYnManager::Email>;
// clang-format on
