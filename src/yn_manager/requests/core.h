// The account manager's requests. Every operation that needs the servers runs on a request, and
// stores its outcome there.
//
//   CreateRequest -> SetHttpCtxId (request_fields.h) -> one operation (operations.h), which blocks
//                 -> its getter (result_getters.h) -> DeleteRequest, or ClearUsedFlag for another
//
// Any thread may make any call, even while an operation runs on the request. If there is no request
// with the id, calls return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, except for the functions that
// answer 1 or 0: they return 0. Before kroYnManagerCoreInit and after kroYnManagerCoreTerm,
// operations, the calls that create or delete a request, and _kroYnManagerAbortRequestList return
// KRO_YN_MANAGER_ERROR_NOT_INITIALIZED instead.
#pragma once

#include <cstdint>

#include "yn_manager/data/records.h"
#include "yn_manager/data/yn_manager_error.h"
#include "yn_manager/requests/operations.h"
#include "yn_manager/requests/request_fields.h"
#include "yn_manager/requests/result.h"
#include "yn_manager/requests/result_getters.h"

// Needs the manager's heap, from which the requests are allocated.
int32_t kroYnManagerCoreInit();
// Deletes all remaining requests. The heap has to exist until the last operation has returned.
int32_t kroYnManagerCoreTerm();

// Creates a request and returns its id, which is the lowest free one from 0x10000001 up.
int32_t kroYnManagerCoreCreateRequest();
// Creates a login request, which collects an account step by step, and returns its id. The caller
// then has to attach a KroYnManagerCoreResultLoginRequest with _kroYnManagerRequestSetResult,
// because the account is collected in it.
int32_t kroYnManagerCoreCreateLoginRequest(int32_t user_id);
// Aborts the request and deletes it. The id can be reused at once. If an operation on the deleted
// request is still running, it doesn't affect the next request with this id.
int32_t kroYnManagerCoreDeleteRequest(int32_t request_id);

// Ends the exchange that the request is making, if there is one. Every later operation on this
// request returns KRO_YN_MANAGER_ERROR_ABORTED, even after kroYnManagerCoreRequestClearUsedFlag.
int32_t kroYnManagerCoreAbortRequest(int32_t request_id);
// Aborts every request.
int32_t _kroYnManagerAbortRequestList();

// Sets the time-outs, in microseconds, of all exchanges except those that get tokens. 0 means the
// template's time-out.
int32_t kroYnManagerCoreSetTimeout(int32_t request_id, int32_t resolve_retries,
                                   uint32_t resolve_timeout, uint32_t connect_timeout,
                                   uint32_t send_timeout, uint32_t receive_timeout);

int32_t kroYnManagerCoreSetResultCode(int32_t request_id, int32_t code);
int32_t kroYnManagerCoreGetResultCode(int32_t request_id, int32_t* code);

// Clears `error` first. Returns KRO_YN_MANAGER_ERROR_INTERNAL if there is no result object.
int32_t kroYnManagerCoreGetServerError(int32_t request_id, KroYnManagerServerError* error);
// Returns KRO_YN_MANAGER_ERROR_INTERNAL if there is no result object.
int32_t kroYnManagerCoreRequestGetResultType(int32_t request_id, KroYnManagerCoreResultType* type);

// Returns 1 for a request with a result object, and otherwise 0.
int32_t kroYnManagerCoreRequestIsSetResult(int32_t request_id);
// Returns 1 for a request that has been used for an operation, and otherwise 0.
int32_t kroYnManagerCoreRequestIsUsed(int32_t request_id);
// Destroys the result object, forgets that it came from the cache, and lets the request be used for
// another operation.
int32_t kroYnManagerCoreRequestClearUsedFlag(int32_t request_id);
