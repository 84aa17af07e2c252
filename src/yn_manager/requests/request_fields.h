// What the rest of the manager stores in a request and reads from it; a part of core.h. For a null
// pointer, the result is KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT.
#pragma once

#include <cstdint>
#include <memory>

#include "yn_manager/requests/result.h"

// Stores the operation's code and its result. If the request already has a result, it keeps that,
// and the call returns KRO_YN_MANAGER_ERROR_RESULT_ALREADY_SET.
int32_t _kroYnManagerRequestSetResult(int32_t request_id, int32_t code,
                                      std::unique_ptr<KroYnManagerCoreResult> result);

// Stores whether the answer came from the cache.
int32_t _kroYnManagerRequestSetReturnCache(int32_t request_id, int32_t from_cache);
int32_t _kroYnManagerRequestIsReturnCache(int32_t request_id, int32_t* from_cache);

// Sets the HTTP context and template that the request's exchanges use.
int32_t _kroYnManagerRequestSetHttpCtxId(int32_t request_id, int32_t http_context,
                                         int32_t http_template);

// Assigns the request to a user. It must not belong to anybody yet (kNoUser).
int32_t _kroYnManagerRequestSetLocalUserId(int32_t request_id, int32_t user_id);
int32_t _kroYnManagerRequestGetLocalUserId(int32_t request_id, int32_t* user_id);

// Aborts the request. The only difference from kroYnManagerCoreAbortRequest is that
// _kroYnManagerRequestIsCanceled then stores 1 in `canceled`.
int32_t _kroYnManagerRequestCancel(int32_t request_id);
int32_t _kroYnManagerRequestIsAborted(int32_t request_id, int32_t* aborted);
int32_t _kroYnManagerRequestIsCanceled(int32_t request_id, int32_t* canceled);
// Returns KRO_YN_MANAGER_ERROR_ABORTED for a request that has been aborted or cancelled.
int32_t _kroYnManagerRequestCheckAbortAndCanceled(int32_t request_id);
// Returns KRO_YN_MANAGER_ERROR_ABORTED for a request that has been aborted or cancelled, and
// otherwise `result`.
int32_t _kroYnManagerRequestReturnAbortOrCancel(int32_t result, int32_t request_id);

// Returns 1 for a login request, and otherwise 0.
int32_t _kroYnManagerRequestIsLoginRequest(int32_t request_id);

// ---- What a login request has collected. For any other request, the result is
// KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT.

// Returns KRO_YN_MANAGER_ERROR_NOT_AVAILABLE until there is a token.
int32_t _kroYnManagerRequestGetSsoToken(int32_t request_id, KroYnSsoToken* token);
int32_t _kroYnManagerRequestSetSsoToken(int32_t request_id, const KroYnSsoToken* token);

// Clears `email` first. Returns KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT until there is an address.
int32_t _kroYnManagerRequestGetEmail(int32_t request_id, KroYnLoginId* email);
int32_t _kroYnManagerRequestSetEmail(int32_t request_id, const KroYnLoginId* email);

int32_t _kroYnManagerRequestGetAccountId(int32_t request_id, uint64_t* account_id);

// Reads the account and the tokens.
int32_t _kroYnManagerRequestGetAccountInfo(int32_t request_id, KroYnManager::Grant* grant);
// Stores the account of `grant`, but not its tokens.
int32_t _kroYnManagerRequestSetAccountInfo(int32_t request_id, const KroYnManager::Grant* grant);
// Stores the tokens of `grant`, but not its account.
int32_t _kroYnManagerRequestSetAccessToken(int32_t request_id, const KroYnManager::Grant* grant);

int32_t _kroYnManagerRequestGetAuthCode(int32_t request_id, KroYnAuthorizationCode* code);
int32_t _kroYnManagerRequestSetAuthCode(int32_t request_id, const KroYnAuthorizationCode* code);
