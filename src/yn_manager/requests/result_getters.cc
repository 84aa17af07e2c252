#include "yn_manager/requests/result_getters.h"

#include <optional>

#include "base/text.h"
#include "yn_manager/requests/request_list.h"

namespace KroYnManager {
namespace {

constexpr int32_t kInternal = KRO_YN_MANAGER_ERROR_INTERNAL;
constexpr int32_t kInvalid = KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
constexpr std::optional<KroYnManagerCoreResultType> kAnyType;

// `copy(result)` writes the outputs.
int32_t ReadWith(int32_t request_id, int32_t* code, std::optional<KroYnManagerCoreResultType> type,
                 int32_t without_result, auto copy) {
  return WithRequest(request_id, [&](Request& request) {
    if (code != nullptr) *code = request.code;
    if (request.code < 0) return 0;
    if (request.result == nullptr) return without_result;
    if (type && *type != request.result->type) return kInternal;
    return copy(*request.result);
  });
}

int32_t Read(int32_t request_id, int32_t* code, std::optional<KroYnManagerCoreResultType> type,
             int32_t without_result, auto*... outputs) {
  return ReadWith(request_id, code, type, without_result, [&](KroYnManagerCoreResult& result) {
    result.CopyTo(outputs...);
    return 0;
  });
}

}  // namespace

int32_t kroYnManagerCoreBindGetResult(int32_t request_id, int32_t* code, SsoToken* sso_token,
                                      Grant* grant) {
  return Read(request_id, code, kAnyType, kInternal, sso_token, grant);
}

int32_t kroYnManagerCoreValidateCredentialGetResult(int32_t request_id, int32_t* code,
                                                    SsoToken* sso_token, Grant* grant,
                                                    RefreshToken* refresh_token) {
  return Read(request_id, code, kAnyType, kInternal, sso_token, grant, refresh_token);
}

int32_t kroYnManagerCoreCheckSigninGetResult(int32_t request_id, int32_t* code, Grant* grant,
                                             RefreshToken* refresh_token) {
  return Read(request_id, code, kAnyType, kInvalid, grant, refresh_token);
}

int32_t kroYnManagerCoreGetAuthorizationCodeGetResult(int32_t request_id, int32_t* code,
                                                      KroYnAuthorizationCode* authorization_code) {
  return Read(request_id, code, kAnyType, kInvalid, authorization_code);
}

int32_t kroYnManagerCoreValidateQrCodeSessionGetResult(int32_t request_id, int32_t* code,
                                                       SsoToken* sso_token, Grant* grant,
                                                       RefreshToken* refresh_token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_VALIDATE_QR_CODE_SESSION, kInvalid,
              sso_token, grant, refresh_token);
}

int32_t kroYnManagerCoreUpdateAccessTokenResult(int32_t request_id, int32_t* code, Grant* grant,
                                                RefreshToken* refresh_token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN, kInternal, grant,
              refresh_token);
}

int32_t kroYnManagerCoreGetAppAccessTokenGetResult(int32_t request_id, int32_t* code,
                                                   Grant* grant) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_APP_ACCESS_TOKEN, kInvalid, grant);
}

int32_t kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(int32_t request_id, int32_t* code,
                                                            Grant* grant, Ticket* ticket) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET,
              kInternal, grant, ticket);
}

int32_t kroYnManagerCoreUpdateTicketGetResult(int32_t request_id, int32_t* code, Ticket* ticket) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_UPDATE_TICKET, kInternal, ticket);
}

int32_t kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(int32_t request_id, int32_t* code,
                                                              uint32_t capacity, char* text) {
  return ReadWith(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE_REDIRECT,
                  kInvalid, [&](KroYnManagerCoreResult& result) {
                    const Location& location = *result.Find<Location>();
                    if (text == nullptr) return 0;
                    if (capacity <= location.capacity) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
                    base::CopyTerminated({text, capacity},
                                         base::FieldText({location.text.get(), location.capacity}));
                    return 0;
                  });
}

int32_t kroYnManagerCoreGetTitleTokenGetResult(int32_t request_id, int32_t* code,
                                               KroYnTitleToken* token) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_TITLE_TOKEN, kInvalid, token);
}

int32_t kroYnManagerCoreCheckSystemUpdateGetResult(int32_t request_id, int32_t* code,
                                                   SystemUpdate* update) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_CHECK_SYSTEM_UPDATE, kInternal, update);
}

int32_t kroYnManagerCoreCheckTitlePatchGetResult(int32_t request_id, int32_t* code,
                                                 TitlePatch* patch) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_CHECK_TITLE_PATCH, kInternal, patch);
}

int32_t kroYnManagerCorePfAuthGetResult(int32_t request_id, int32_t* code) {
  return Read(request_id, code, KRO_YN_MANAGER_CORE_RESULT_PF_AUTH, kInternal);
}

}  // namespace KroYnManager
