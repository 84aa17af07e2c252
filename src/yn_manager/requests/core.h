// The account manager's requests: ids on which server operations run and leave their outcome.
//
//   CreateRequest -> SetHttpCtxId (request_fields.h) -> one operation (operations.h), which blocks
//                 -> its getter (result_getters.h) -> DeleteRequest, or ClearUsedFlag for another
//
// Any thread may make any call, also while an operation runs on the request. An id that names no
// request gives KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, and so does every id before the start and
// after the end; only creating, deleting and operations say KRO_YN_MANAGER_ERROR_NOT_INITIALIZED.
#pragma once

#include <cstdint>

#include "yn_manager/data/records.h"
#include "yn_manager/data/yn_manager_error.h"
#include "yn_manager/requests/operations.h"
#include "yn_manager/requests/request_fields.h"
#include "yn_manager/requests/result.h"
#include "yn_manager/requests/result_getters.h"

// Requests lie in the manager's heap, which has to last until the end and the return of the last
// operation. The end deletes those that are left.
int32_t kroYnManagerCoreInit();
int32_t kroYnManagerCoreTerm();

// They return the lowest free id from 0x10000001 on. A login request collects an account step by
// step, in the KroYnManagerCoreResultLoginRequest that its creator attaches.
int32_t kroYnManagerCoreCreateRequest();
int32_t kroYnManagerCoreCreateLoginRequest(int32_t user_id);
// Aborts it too. The id is free at once; an operation that still runs never touches its next owner.
int32_t kroYnManagerCoreDeleteRequest(int32_t request_id);

// Ends the exchange in flight. The request stays aborted for good.
int32_t kroYnManagerCoreAbortRequest(int32_t request_id);
int32_t _kroYnManagerAbortRequestList();

// For all exchanges but the grants of tokens. In microseconds; 0 leaves the template's.
int32_t kroYnManagerCoreSetTimeout(int32_t request_id, int32_t resolve_retries,
                                   uint32_t resolve_timeout, uint32_t connect_timeout,
                                   uint32_t send_timeout, uint32_t receive_timeout);

int32_t kroYnManagerCoreSetResultCode(int32_t request_id, int32_t code);
int32_t kroYnManagerCoreGetResultCode(int32_t request_id, int32_t* code);

// Both give KRO_YN_MANAGER_ERROR_INTERNAL without a result object. `error` is cleared first.
int32_t kroYnManagerCoreGetServerError(int32_t request_id, KroYnManagerServerError* error);
int32_t kroYnManagerCoreRequestGetResultType(int32_t request_id, KroYnManagerCoreResultType* type);

// 1 or 0, also for an unknown id.
int32_t kroYnManagerCoreRequestIsSetResult(int32_t request_id);
int32_t kroYnManagerCoreRequestIsUsed(int32_t request_id);
// Destroys the result object, forgets that it came from the cache, and lets the request serve
// another operation.
int32_t kroYnManagerCoreRequestClearUsedFlag(int32_t request_id);
