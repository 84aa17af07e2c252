// What the rest of the manager notes on a request and reads from it; a part of core.h. A null
// pointer is KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT unless one is allowed.
#pragma once

#include <cstdint>
#include <memory>

#include "yn_manager/requests/result.h"

// Stores both. A request keeps its first result: KRO_YN_MANAGER_ERROR_RESULT_ALREADY_SET.
int32_t _kroYnManagerRequestSetResult(int32_t request_id, int32_t code,
                                      std::unique_ptr<KroYnManagerCoreResult> result);

// Whether the answer has come from the cache.
int32_t _kroYnManagerRequestSetReturnCache(int32_t request_id, int32_t from_cache);
int32_t _kroYnManagerRequestIsReturnCache(int32_t request_id, int32_t* from_cache);

// What the request's exchanges are made on.
int32_t _kroYnManagerRequestSetHttpCtxId(int32_t request_id, int32_t http_context,
                                         int32_t http_template);

// -1 is none, and only that can be replaced.
int32_t _kroYnManagerRequestSetLocalUserId(int32_t request_id, int32_t user_id);
int32_t _kroYnManagerRequestGetLocalUserId(int32_t request_id, int32_t* user_id);

// A cancellation is an abort that is remembered as one.
int32_t _kroYnManagerRequestCancel(int32_t request_id);
int32_t _kroYnManagerRequestIsAborted(int32_t request_id, int32_t* aborted);
int32_t _kroYnManagerRequestIsCanceled(int32_t request_id, int32_t* canceled);
// KRO_YN_MANAGER_ERROR_ABORTED after either; else 0, or `result`.
int32_t _kroYnManagerRequestCheckAbortAndCanceled(int32_t request_id);
int32_t _kroYnManagerRequestReturnAbortOrCancel(int32_t result, int32_t request_id);

// 1 or 0, also for an unknown id.
int32_t _kroYnManagerRequestIsLoginRequest(int32_t request_id);

// The rest is about the result of a login request, and refuses a request that has none.

// KRO_YN_MANAGER_ERROR_NOT_AVAILABLE until there is one.
int32_t _kroYnManagerRequestGetSsoToken(int32_t request_id, KroYnSsoToken* token);
int32_t _kroYnManagerRequestSetSsoToken(int32_t request_id, const KroYnSsoToken* token);

// Zeros and KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT until there is one.
int32_t _kroYnManagerRequestGetEmail(int32_t request_id, KroYnLoginId* email);
int32_t _kroYnManagerRequestSetEmail(int32_t request_id, const KroYnLoginId* email);

int32_t _kroYnManagerRequestGetAccountId(int32_t request_id, uint64_t* account_id);

// These getters take null for what is not wanted.
int32_t _kroYnManagerRequestGetAccountInfo(int32_t request_id, KroYnFixedAccountInfo* fixed,
                                           KroYnVariableAccountInfo* variable,
                                           KroYnParentalControlInfo* parental);
int32_t _kroYnManagerRequestSetAccountInfo(int32_t request_id, const KroYnFixedAccountInfo* fixed,
                                           const KroYnVariableAccountInfo* variable,
                                           const KroYnParentalControlInfo* parental);
int32_t _kroYnManagerRequestGetAccessToken(int32_t request_id, KroYnAccessToken* access_token,
                                           KroYnIdToken* id_token);
int32_t _kroYnManagerRequestSetAccessToken(int32_t request_id, const KroYnAccessToken* access_token,
                                           const KroYnIdToken* id_token);
int32_t _kroYnManagerRequestGetAuthCode(int32_t request_id, KroYnAuthorizationCode* code);
int32_t _kroYnManagerRequestSetAuthCode(int32_t request_id, const KroYnAuthorizationCode* code);
