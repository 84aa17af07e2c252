// What an operation leaves in its request. Each type of result has a few items, which are zeros at
// first. A caller gets an item by its C++ type:
//
//   auto result = KroYnManager::NewResult<KroYnManagerCoreResultUpdateAccessToken>();
//   result->Get<KroYnManager::Grant>() = cached;  // this type of result has a Grant
//   any_result.CopyTo(grant);  // copies the Grant if the result has one and `grant` isn't null
//
// A result has no lock. Only its creator uses it until it is attached to a request, and then the
// request list's lock guards it.
#pragma once

#include <cstdint>
#include <memory>

#include "yn/ynext/memory/object.h"
#include "yn_manager/data/grant.h"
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

// ---- Items that are not simply a record of the platform library

// A record that may not have been set.
template <typename Record>
struct Marked {
  bool is_set;
  Record value;
};
using SsoToken = Marked<KroYnSsoToken>;
using RefreshToken = Marked<KroYnAccessToken>;
using Email = Marked<KroYnLoginId>;

// The address that a server has redirected to.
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

// A base class that adds an item to a result.
template <typename Item>
struct Carries {
  Item item = {};
};

}  // namespace KroYnManager

class KroYnManagerCoreResult : public kro::yn::Object {
 public:
  // Returns the item of that type, or null if this type of result has none.
  template <typename Item>
  Item* Find() {
    auto* carrier = dynamic_cast<KroYnManager::Carries<Item>*>(this);
    return carrier == nullptr ? nullptr : &carrier->item;
  }

  // Copies each item that the result has and the caller asks for. An output may be null.
  template <typename... Items>
  void CopyTo(Items*... outputs) {
    (CopyItem(outputs), ...);
  }

  const KroYnManagerCoreResultType type;
  KroYnManagerServerError server_error = {};  // of the operation's last exchange

 protected:
  explicit KroYnManagerCoreResult(KroYnManagerCoreResultType its_type) : type(its_type) {}

 private:
  template <typename Item>
  void CopyItem(Item* output) {
    const Item* const item = output == nullptr ? nullptr : Find<Item>();
    if (item != nullptr) *output = *item;
  }
};

namespace KroYnManager {

// The result of one operation, with its items.
template <KroYnManagerCoreResultType kType, typename... Items>
class ResultOf final : public KroYnManagerCoreResult, public Carries<Items>... {
 public:
  ResultOf() : KroYnManagerCoreResult(kType) {}

  template <typename Item>
  Item& Get() {
    return Carries<Item>::item;
  }

  // Copies the server's error, and the items that both results have.
  void CopyFrom(KroYnManagerCoreResult& other) {
    server_error = other.server_error;
    other.CopyTo(&Get<Items>()...);
  }
};

// Makes a result in the manager's heap. Returns null if that is full.
template <typename Result>
std::unique_ptr<Result> NewResult() {
  return std::unique_ptr<Result>(new (Allocator()) Result);
}

using KroYnManagerCoreResultBind = ResultOf<KRO_YN_MANAGER_CORE_RESULT_BIND, Grant, SsoToken>;
using KroYnManagerCoreResultUpdateAccessToken =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN, Grant, RefreshToken>;
using KroYnManagerCoreResultUpdateAccessTokenAndTicket =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET, Grant, Ticket>;
using KroYnManagerCoreResultUpdateTicket =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_UPDATE_TICKET, Ticket>;
using KroYnManagerCoreResultValidateCredential =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_VALIDATE_CREDENTIAL, Grant, SsoToken, RefreshToken>;
using KroYnManagerCoreResultValidateQrCodeSession =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_VALIDATE_QR_CODE_SESSION, Grant, SsoToken, RefreshToken>;
using KroYnManagerCoreResultCheckSignin =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_CHECK_SIGNIN, Grant, RefreshToken>;
using KroYnManagerCoreResultGetAuthorizationCode =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE, KroYnAuthorizationCode>;
using KroYnManagerCoreResultGetAuthorizationCodeRedirect =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE_REDIRECT, Location>;
using KroYnManagerCoreResultGetAppAccessToken =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_GET_APP_ACCESS_TOKEN, Grant>;
using KroYnManagerCoreResultCheckSystemUpdate =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_CHECK_SYSTEM_UPDATE, SystemUpdate>;
using KroYnManagerCoreResultCheckTitlePatch =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_CHECK_TITLE_PATCH, TitlePatch>;
using KroYnManagerCoreResultPfAuth = ResultOf<KRO_YN_MANAGER_CORE_RESULT_PF_AUTH>;
using KroYnManagerCoreResultLoginRequest =
    ResultOf<KRO_YN_MANAGER_CORE_RESULT_LOGIN_REQUEST, Grant, SsoToken, KroYnAuthorizationCode,
             RefreshToken, Email>;

}  // namespace KroYnManager
