// The request objects of the token client and of the account client.
//
// A request serves one operation, which blocks its caller for one HTTPS exchange, of two minutes at
// most. A second one gives KRO_YN_ERROR_INVALID_ARGUMENT, as does a null pointer where none is
// allowed. Any thread may abort the request at any time, and destroy it once the operation is under
// way. The operation then ends with KRO_YN_AUTH_ERROR_ABORTED, whatever else has happened.
#pragma once

#include <cstdint>

#include "yn/auth/auth_error.h"
#include "yn/ynext/memory/allocator.h"

struct KroYnAuthTokenRequest;
struct KroYnAuthCoreRequest;

struct KroYnAuthTokenConfig {
  KroYnAllocator allocator;  // for the request and its work; `realloc` is not needed
  int32_t http_context;
  int32_t http_template;
};
using KroYnAuthCoreConfig = KroYnAuthTokenConfig;

// An operation writes it whenever an answer has come. It may always be null.
struct KroYnAuthTokenServerError {
  int32_t is_error;
  int32_t http_status;
  int32_t has_detail;
  int32_t code;
  char key[65];  // only with user information
  char description[257];
};
using KroYnAuthCoreServerError = KroYnAuthTokenServerError;

int32_t kroYnAuthTokenCreateRequest(const KroYnAuthTokenConfig* config,
                                    KroYnAuthTokenRequest** request);
int32_t kroYnAuthCoreCreateRequest(const KroYnAuthCoreConfig* config,
                                   KroYnAuthCoreRequest** request);

// Destroying a request also aborts it. If an operation is running, it frees the request when it
// returns.
int32_t kroYnAuthTokenDestroyRequest(KroYnAuthTokenRequest* request);
int32_t kroYnAuthCoreDestroyRequest(KroYnAuthCoreRequest* request);

// Aborting a request doesn't wait for its operation to return.
int32_t kroYnAuthTokenAbortRequest(KroYnAuthTokenRequest* request);
int32_t kroYnAuthCoreAbortRequest(KroYnAuthCoreRequest* request);

// Sets the time limits in microseconds, before the operation starts. A 0 leaves the template's
// limit.
int32_t kroYnAuthCoreSetTimeout(KroYnAuthCoreRequest* request, int32_t resolve_retries,
                                uint32_t resolve_timeout, uint32_t connect_timeout,
                                uint32_t send_timeout, uint32_t receive_timeout);
