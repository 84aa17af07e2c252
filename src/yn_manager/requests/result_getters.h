// The getters, which read what the operations of operations.h have left on a request; a part of
// core.h.
//
// A getter has two result codes. It stores the operation's code in `code`, and returns 0 or an
// error that shows why there is nothing to read. If the operation has failed, it returns 0 and
// writes nothing else. Every pointer may be null. An output that the result has no item for stays
// unchanged.
#pragma once

#include <cstdint>

#include "yn_manager/requests/request_list.h"
#include "yn_manager/requests/result.h"

namespace KroYnManager {

// For getters that accept a result of any type, because they may read a login request. All
// operations on a login request store what they get in the same result.
constexpr KroYnManagerCoreResultType kAnyResult = {};

// Does what all getters have in common. `type` is the type of result that the getter reads. If the
// request has a result of another type, this returns KRO_YN_MANAGER_ERROR_INTERNAL. If it has no
// result, this returns `without_result`. `copy(result)` writes the outputs.
int32_t ReadResult(int32_t request_id, int32_t* code, KroYnManagerCoreResultType type,
                   int32_t without_result, auto copy) {
  return WithRequest(request_id, [&](Request& request) {
    if (code != nullptr) *code = request.code;
    if (request.code < 0) return 0;
    if (request.result == nullptr) return without_result;
    if (type != kAnyResult && type != request.result->type) return KRO_YN_MANAGER_ERROR_INTERNAL;
    return copy(*request.result);
  });
}

// A getter whose outputs are items of the result. `Items` are their types.
template <KroYnManagerCoreResultType kType, int32_t kWithoutResult, typename... Items>
int32_t GetResult(int32_t request_id, int32_t* code, Items*... outputs) {
  return ReadResult(request_id, code, kType, kWithoutResult, [&](KroYnManagerCoreResult& result) {
    result.CopyTo(outputs...);
    return 0;
  });
}

inline constexpr auto& kroYnManagerCoreBindGetResult =
    GetResult<kAnyResult, KRO_YN_MANAGER_ERROR_INTERNAL, SsoToken, Grant>;
inline constexpr auto& kroYnManagerCoreValidateCredentialGetResult =
    GetResult<kAnyResult, KRO_YN_MANAGER_ERROR_INTERNAL, SsoToken, Grant, RefreshToken>;
inline constexpr auto& kroYnManagerCoreCheckSigninGetResult =
    GetResult<kAnyResult, KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, Grant, RefreshToken>;
inline constexpr auto& kroYnManagerCoreGetAuthorizationCodeGetResult =
    GetResult<kAnyResult, KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, KroYnAuthorizationCode>;
inline constexpr auto& kroYnManagerCoreValidateQrCodeSessionGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_VALIDATE_QR_CODE_SESSION,
              KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, SsoToken, Grant, RefreshToken>;
inline constexpr auto& kroYnManagerCoreUpdateAccessTokenResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN, KRO_YN_MANAGER_ERROR_INTERNAL, Grant,
              RefreshToken>;
inline constexpr auto& kroYnManagerCoreUpdateAccessTokenAndTicketGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_UPDATE_ACCESS_TOKEN_AND_TICKET,
              KRO_YN_MANAGER_ERROR_INTERNAL, Grant, Ticket>;
inline constexpr auto& kroYnManagerCoreUpdateTicketGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_UPDATE_TICKET, KRO_YN_MANAGER_ERROR_INTERNAL, Ticket>;
// The operation asks only for tokens, so the rest of the grant is zeros.
inline constexpr auto& kroYnManagerCoreGetAppAccessTokenGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_GET_APP_ACCESS_TOKEN,
              KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, Grant>;
inline constexpr auto& kroYnManagerCoreGetTitleTokenGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_GET_TITLE_TOKEN, KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT,
              KroYnTitleToken>;
inline constexpr auto& kroYnManagerCoreCheckSystemUpdateGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_CHECK_SYSTEM_UPDATE, KRO_YN_MANAGER_ERROR_INTERNAL,
              SystemUpdate>;
inline constexpr auto& kroYnManagerCoreCheckTitlePatchGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_CHECK_TITLE_PATCH, KRO_YN_MANAGER_ERROR_INTERNAL,
              TitlePatch>;
inline constexpr auto& kroYnManagerCorePfAuthGetResult =
    GetResult<KRO_YN_MANAGER_CORE_RESULT_PF_AUTH, KRO_YN_MANAGER_ERROR_INTERNAL>;

// Copies the address that the server has redirected to. `capacity` has to be more than 384 plus the
// lengths of the redirect URI and the state. Otherwise the result is
// KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY, even if the address itself is short.
int32_t kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(int32_t request_id, int32_t* code,
                                                              uint32_t capacity, char* location);

}  // namespace KroYnManager
