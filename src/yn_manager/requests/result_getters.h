// Read what the operations of operations.h have left; a part of core.h.
//
// There are two codes. A getter returns its own, and gives the operation's in `code`; when that is
// negative the getter returns 0 and writes nothing else. Every output may be null.
//
// KRO_YN_MANAGER_ERROR_INTERNAL for another operation's result. Without any result it is that or
// KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT.
#pragma once

#include <cstdint>

#include "yn_manager/requests/result.h"

// These four take a result of any type, for the sake of login requests, and copy what it has.
int32_t kroYnManagerCoreBindGetResult(int32_t request_id, int32_t* code, KroYnSsoToken* sso_token,
                                      KroYnAccessToken* access_token, KroYnIdToken* id_token,
                                      KroYnFixedAccountInfo* fixed,
                                      KroYnVariableAccountInfo* variable,
                                      KroYnParentalControlInfo* parental);
int32_t kroYnManagerCoreValidateCredentialGetResult(
    int32_t request_id, int32_t* code, KroYnSsoToken* sso_token, KroYnAccessToken* access_token,
    KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token);
int32_t kroYnManagerCoreCheckSigninGetResult(
    int32_t request_id, int32_t* code, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token);
int32_t kroYnManagerCoreGetAuthorizationCodeGetResult(int32_t request_id, int32_t* code,
                                                      KroYnAuthorizationCode* authorization_code);

int32_t kroYnManagerCoreValidateQrCodeSessionGetResult(
    int32_t request_id, int32_t* code, KroYnSsoToken* sso_token, KroYnAccessToken* access_token,
    KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token);
int32_t kroYnManagerCoreUpdateAccessTokenResult(
    int32_t request_id, int32_t* code, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, bool* has_refresh_token, KroYnAccessToken* refresh_token);
int32_t kroYnManagerCoreGetAppAccessTokenGetResult(int32_t request_id, int32_t* code,
                                                   KroYnAccessToken* access_token,
                                                   KroYnIdToken* id_token);

// KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY, with the size, for a ticket beyond `capacity`.
int32_t kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(
    int32_t request_id, int32_t* code, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnFixedAccountInfo* fixed, KroYnVariableAccountInfo* variable,
    KroYnParentalControlInfo* parental, uint32_t capacity, uint32_t* size, void* ticket);
int32_t kroYnManagerCoreUpdateTicketGetResult(int32_t request_id, int32_t* code, uint32_t capacity,
                                              uint32_t* size, void* ticket);
// The same unless `capacity` is more than the lengths of redirect URI and state, and 384.
int32_t kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(int32_t request_id, int32_t* code,
                                                              uint32_t capacity, char* location);

int32_t kroYnManagerCoreGetTitleTokenGetResult(int32_t request_id, int32_t* code,
                                               KroYnTitleToken* token);
int32_t kroYnManagerCoreCheckSystemUpdateGetResult(int32_t request_id, int32_t* code,
                                                   bool* required,
                                                   KroYnManagerSystemUpdateLevel* level);
int32_t kroYnManagerCoreCheckTitlePatchGetResult(int32_t request_id, int32_t* code, bool* first,
                                                 bool* second);
int32_t kroYnManagerCorePfAuthGetResult(int32_t request_id, int32_t* code);
