// The request objects of the token client and of the account client.
//
// A request is created, serves one operation, and is destroyed. The operation makes one HTTPS
// exchange, and its caller waits for it, for two minutes at most. A second operation on the same
// request fails with KRO_YN_ERROR_INVALID_ARGUMENT, and so does a null pointer where none is
// allowed.
//
// Any thread may abort a request at any time. Any thread may also destroy it once its operation has
// begun. In both cases the operation ends with KRO_YN_AUTH_ERROR_ABORTED.
#pragma once

#include <cstdint>

#include "yn/auth/auth_error.h"
#include "yn/ynext/memory/allocator.h"

struct KroYnAuthTokenRequest;
struct KroYnAuthCoreRequest;

struct KroYnAuthTokenConfig {
  KroYnAllocator allocator;  // for the request and its buffers; `realloc` is not needed
  int32_t http_context;
  int32_t http_template;
};
using KroYnAuthCoreConfig = KroYnAuthTokenConfig;

// What the server has answered: whether it refused the operation, and why. An operation fills it in
// if there has been an answer. Callers that don't need it pass a null pointer.
struct KroYnAuthTokenServerError {
  int32_t is_error;
  int32_t http_status;
  int32_t has_detail;
  int32_t code;
  char key[65];  // set only by kroYnAuthCoreUserInfo
  char description[257];
};
using KroYnAuthCoreServerError = KroYnAuthTokenServerError;

int32_t kroYnAuthTokenCreateRequest(const KroYnAuthTokenConfig* config,
                                    KroYnAuthTokenRequest** request);
int32_t kroYnAuthCoreCreateRequest(const KroYnAuthCoreConfig* config,
                                   KroYnAuthCoreRequest** request);

// Aborts the request and frees it. If an operation is running, the request is freed when that
// returns.
int32_t kroYnAuthTokenDestroyRequest(KroYnAuthTokenRequest* request);
// Aborts the request and frees it. If an operation is running, the request is freed when that
// returns.
int32_t kroYnAuthCoreDestroyRequest(KroYnAuthCoreRequest* request);

// Aborts the request. It doesn't wait for the operation to return.
int32_t kroYnAuthTokenAbortRequest(KroYnAuthTokenRequest* request);
// Aborts the request. It doesn't wait for the operation to return.
int32_t kroYnAuthCoreAbortRequest(KroYnAuthCoreRequest* request);

// Sets the time limits, in microseconds, and how many times a name lookup is repeated. It has to be
// called before the operation. A value of 0 leaves the template's setting unchanged.
int32_t kroYnAuthCoreSetTimeout(KroYnAuthCoreRequest* request, int32_t resolve_retries,
                                uint32_t resolve_timeout, uint32_t connect_timeout,
                                uint32_t send_timeout, uint32_t receive_timeout);
