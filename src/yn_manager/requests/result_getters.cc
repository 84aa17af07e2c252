#include "yn_manager/requests/result_getters.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "base/text.h"
#include "yn_manager/requests/request_list.h"

using namespace KroYnManager;

namespace {

using Result = KroYnManagerCoreResult;

constexpr int32_t kInternal = KRO_YN_MANAGER_ERROR_INTERNAL;
constexpr int32_t kInvalid = KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
constexpr std::optional<KroYnManagerCoreResultType> kAnyType;

// Where an item goes that is not handed out as one record.

template <typename Item, typename Second>
struct PairOut {
  bool* first;
  Second* second;
};
using RefreshTokenOut = PairOut<RefreshToken, KroYnAccessToken>;

struct TicketOut {
  uint32_t capacity;
  uint32_t* size;
  void* bytes;
};

struct LocationOut {
  uint32_t capacity;
  char* text;
};

template <typename Item>
int32_t Copy(Result& result, Item* out) {
  result.CopyTo(out);
  return 0;
}

int32_t Copy(Result& result, KroYnSsoToken* out) {
  const SsoToken* const token = result.Find<SsoToken>();
  if (token != nullptr && out != nullptr) *out = token->value;
  return 0;
}

// The flag is false in a result without the item.
template <typename Item, typename Second>
int32_t Copy(Result& result, PairOut<Item, Second> out) {
  if (out.first != nullptr) *out.first = false;
  const Item* const item = result.Find<Item>();
  if (item == nullptr) return 0;
  const auto& [first, second] = *item;
  if (out.first != nullptr) *out.first = first;
  if (out.second != nullptr) *out.second = second;
  return 0;
}

int32_t Copy(Result& result, TicketOut out) {
  const Ticket& ticket = *result.Find<Ticket>();
  if (out.size != nullptr) *out.size = ticket.size;
  if (out.bytes == nullptr) return 0;
  if (out.capacity < ticket.size) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  memcpy(out.bytes, ticket.bytes, ticket.size);
  return 0;
}

int32_t Copy(Result& result, LocationOut out) {
  const Location& location = *result.Find<Location>();
  if (out.text == nullptr) return 0;
  if (out.capacity <= location.capacity) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  base::CopyTerminated({out.text, out.capacity},
                       base::FieldText({location.text.get(), location.capacity}));
  return 0;
}

int32_t Read(int32_t request_id, int32_t* code, std::optional<KroYnManagerCoreResultType> type,
             int32_t without_result, auto... outputs) {
  return WithRequest(request_id, [&](Request& request) {
    if (code != nullptr) *code = request.code;
    if (request.code < 0) return 0;
    if (request.result == nullptr) return without_result;
    if (type && *type != request.result->type) return kInternal;
    return std::min({0, Copy(*request.result, outputs)...});
  });
}

}  // namespace

int32_t kroYnManagerCoreBindGetResult(int32_t request_id, int32_t* code, KroYnSsoToken* sso_token,
                                      KroYnAccessToken* access_token, KroYnIdToken* id_token,
                                      KroYnFixedAccountInfo* fixed,
                                      KroYnVariableAccountInfo* variable,
                                      KroYnParentalControlInfo* parental) {
  return Read(request_id, code, kAnyType, kInternal, sso_token, access_token, id_token, fixed,
              variable, parental);
}

int32_t kroYnManagerCoreValidateCredentialGetResult(
    int32_t request_id, int32_t* code, KroYnSsoToken* sso_token, KroYnAccessToken* access_token,
    KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token) {
  return Read(request_id, code, kAnyType, kInternal, sso_token, access_token, id_token, fixed,
              variable, parental, RefreshTokenOut{has_refresh_token, refresh_token});
}

int32_t kroYnManagerCoreCheckSigninGetResult(
    int32_t request_id, int32_t* code, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token) {
  return Read(request_id, code, kAnyType, kInvalid, access_token, id_token, fixed, variable,
              parental, RefreshTokenOut{has_refresh_token, refresh_token});
}

int32_t kroYnManagerCoreGetAuthorizationCodeGetResult(int32_t request_id, int32_t* code,
                                                      KroYnAuthorizationCode* authorization_code) {
  return Read(request_id, code, kAnyType, kInvalid, authorization_code);
}

int32_t kroYnManagerCoreValidateQrCodeSessionGetResult(
    int32_t request_id, int32_t* code, KroYnSsoToken* sso_token, KroYnAccessToken* access_token,
    KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_VALIDATE_QR_CODE_SESSION, kInvalid,
              sso_token, access_token, id_token, fixed, variable, parental,
              RefreshTokenOut{has_refresh_token, refresh_token});
}

int32_t kroYnManagerCoreUpdateAccessTokenResult(
    int32_t request_id, int32_t* code, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN, kInternal,
              access_token, id_token, fixed, variable, parental,
              RefreshTokenOut{has_refresh_token, refresh_token});
}

int32_t kroYnManagerCoreGetAppAccessTokenGetResult(int32_t request_id, int32_t* code,
                                                   KroYnAccessToken* access_token,
                                                   KroYnIdToken* id_token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_APP_ACCESS_TOKEN, kInvalid,
              access_token, id_token);
}

int32_t kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(
    int32_t request_id, int32_t* code, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, uint32_t capacity, uint32_t* size, void* ticket) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET,
              kInternal, access_token, id_token, fixed, variable, parental,
              TicketOut{capacity, size, ticket});
}

int32_t kroYnManagerCoreUpdateTicketGetResult(int32_t request_id, int32_t* code, uint32_t capacity,
                                              uint32_t* size, void* ticket) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_UPDATE_TICKET, kInternal,
              TicketOut{capacity, size, ticket});
}

int32_t kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(int32_t request_id, int32_t* code,
                                                              uint32_t capacity, char* location) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE_REDIRECT,
              kInvalid, LocationOut{capacity, location});
}

int32_t kroYnManagerCoreGetTitleTokenGetResult(int32_t request_id, int32_t* code,
                                               KroYnTitleToken* token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_TITLE_TOKEN, kInvalid, token);
}

int32_t kroYnManagerCoreCheckSystemUpdateGetResult(int32_t request_id, int32_t* code,
                                                   bool* required,
                                                   KroYnManagerSystemUpdateLevel* level) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_CHECK_SYSTEM_UPDATE, kInternal,
              PairOut<SystemUpdate, KroYnManagerSystemUpdateLevel>{required, level});
}

int32_t kroYnManagerCoreCheckTitlePatchGetResult(int32_t request_id, int32_t* code, bool* first,
                                                 bool* second) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_CHECK_TITLE_PATCH, kInternal,
              PairOut<TitlePatch, bool>{first, second});
}

int32_t kroYnManagerCorePfAuthGetResult(int32_t request_id, int32_t* code) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_PF_AUTH, kInternal);
}
