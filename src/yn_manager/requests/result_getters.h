// Read what the operations of operations.h have left; a part of core.h.
//
// There are two codes: a getter gives the operation's in `code`, and returns its own. If the
// operation has failed, the getter returns 0 and writes nothing else. Every output may be null. An
// output that the result doesn't carry is left as it is.
//
// A getter returns KRO_YN_MANAGER_ERROR_INTERNAL for another operation's result. Without any result
// it returns that or KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT.
#pragma once

#include <cstdint>

#include "yn_manager/requests/result.h"

namespace KroYnManager {

// ---- Getters that take a result of any type, for the sake of login requests

int32_t kroYnManagerCoreBindGetResult(int32_t request_id, int32_t* code, SsoToken* sso_token,
                                      Grant* grant);
int32_t kroYnManagerCoreValidateCredentialGetResult(int32_t request_id, int32_t* code,
                                                    SsoToken* sso_token, Grant* grant,
                                                    RefreshToken* refresh_token);
int32_t kroYnManagerCoreCheckSigninGetResult(int32_t request_id, int32_t* code, Grant* grant,
                                             RefreshToken* refresh_token);
int32_t kroYnManagerCoreGetAuthorizationCodeGetResult(int32_t request_id, int32_t* code,
                                                      KroYnAuthorizationCode* authorization_code);

// ---- Getters that take only their own operation's result

int32_t kroYnManagerCoreValidateQrCodeSessionGetResult(int32_t request_id, int32_t* code,
                                                       SsoToken* sso_token, Grant* grant,
                                                       RefreshToken* refresh_token);
int32_t kroYnManagerCoreUpdateAccessTokenResult(int32_t request_id, int32_t* code, Grant* grant,
                                                RefreshToken* refresh_token);
// Only the tokens of the grant have been asked for, so the rest is zeros.
int32_t kroYnManagerCoreGetAppAccessTokenGetResult(int32_t request_id, int32_t* code, Grant* grant);
int32_t kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(int32_t request_id, int32_t* code,
                                                            Grant* grant, Ticket* ticket);
int32_t kroYnManagerCoreUpdateTicketGetResult(int32_t request_id, int32_t* code, Ticket* ticket);
// Returns KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY unless `capacity` is more than 384 and the lengths of
// the redirect URI and the state.
int32_t kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(int32_t request_id, int32_t* code,
                                                              uint32_t capacity, char* location);
int32_t kroYnManagerCoreGetTitleTokenGetResult(int32_t request_id, int32_t* code,
                                               KroYnTitleToken* token);
int32_t kroYnManagerCoreCheckSystemUpdateGetResult(int32_t request_id, int32_t* code,
                                                   SystemUpdate* update);
int32_t kroYnManagerCoreCheckTitlePatchGetResult(int32_t request_id, int32_t* code,
                                                 TitlePatch* patch);
int32_t kroYnManagerCorePfAuthGetResult(int32_t request_id, int32_t* code);

}  // namespace KroYnManager
