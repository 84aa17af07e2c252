// The account manager's requests: ids on which server operations run and leave their outcome.
//
//   CreateRequest -> SetHttpCtxId (request_fields.h) -> one operation (operations.h), which blocks
//                 -> its getter (result_getters.h) -> DeleteRequest, or ClearUsedFlag for another
//
// Any thread may make any call, also while an operation runs on the request. An id that names no
// request gives KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT. Before the start and after the end all calls
// with an id give that code too, but operations and the calls that create or delete a request give
// KRO_YN_MANAGER_ERROR_NOT_INITIALIZED.
#pragma once

#include <cstdint>

#include "yn_manager/data/records.h"
#include "yn_manager/data/yn_manager_error.h"
#include "yn_manager/requests/operations.h"
#include "yn_manager/requests/request_fields.h"
#include "yn_manager/requests/result.h"
#include "yn_manager/requests/result_getters.h"

// Needs the manager's heap, in which the requests lie.
int32_t kroYnManagerCoreInit();
// Deletes the requests that are left. The heap has to last until the last operation has returned.
int32_t kroYnManagerCoreTerm();

// Creates a request and returns its id, which is the lowest free one from 0x10000001 on.
int32_t kroYnManagerCoreCreateRequest();
// Creates a login request, which collects an account step by step, and returns its id. The creator
// has to attach the KroYnManagerCoreResultLoginRequest in which the account is collected.
int32_t kroYnManagerCoreCreateLoginRequest(int32_t user_id);
// Aborts the request and deletes it. The id is free at once: an operation that still runs never
// touches the id's next owner.
int32_t kroYnManagerCoreDeleteRequest(int32_t request_id);

// Ends the exchange that the request is making, if there is one. The request stays aborted for
// good.
int32_t kroYnManagerCoreAbortRequest(int32_t request_id);
// Aborts every request.
int32_t _kroYnManagerAbortRequestList();

// Sets the time-outs, in microseconds, of all exchanges but the grants of tokens. 0 leaves what the
// template has.
int32_t kroYnManagerCoreSetTimeout(int32_t request_id, int32_t resolve_retries,
                                   uint32_t resolve_timeout, uint32_t connect_timeout,
                                   uint32_t send_timeout, uint32_t receive_timeout);

int32_t kroYnManagerCoreSetResultCode(int32_t request_id, int32_t code);
int32_t kroYnManagerCoreGetResultCode(int32_t request_id, int32_t* code);

// Clears `error` first. Without a result object it gives KRO_YN_MANAGER_ERROR_INTERNAL.
int32_t kroYnManagerCoreGetServerError(int32_t request_id, KroYnManagerServerError* error);
// Gives KRO_YN_MANAGER_ERROR_INTERNAL without a result object.
int32_t kroYnManagerCoreRequestGetResultType(int32_t request_id, KroYnManagerCoreResultType* type);

// Returns 1 for a request with a result object, and else 0.
int32_t kroYnManagerCoreRequestIsSetResult(int32_t request_id);
// Returns 1 for a request that has served an operation, and else 0.
int32_t kroYnManagerCoreRequestIsUsed(int32_t request_id);
// Destroys the result object, forgets that it came from the cache, and lets the request serve
// another operation.
int32_t kroYnManagerCoreRequestClearUsedFlag(int32_t request_id);
