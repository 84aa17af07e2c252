// Follows redirects: changes a request so that it goes to the URL that its server has sent. The
// engine calls these functions under the request's lock. If one returns a negative result or throws
// std::bad_alloc, the request fails.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// Follows the permanent redirects that the context remembers for the request's URL. Called at the
// beginning of each attempt, before the request takes the lease of a connection
// (Request::TakeLease).
int32_t _kroHttpReferRedirectCache(Request& request);

// Decides whether a response is a redirect that the request follows. Called once for each response,
// except for interim ones and for challenges that are answered.
//
// Returns 1 if the request follows it. Returns 0 if the caller gets this response, for example
// because the request can't be repeated (CanRepeatAs).
int32_t _kroHttpNeedRetryTransWithRedirectConn(Request& request);

// Moves the request to the place that _kroHttpNeedRetryTransWithRedirectConn has found, and returns
// 1. Called when the body of the old response has been dropped and the connection's lease has been
// given back.
int32_t _kroHttpPrepareRedirect(Request& request);

}  // namespace http
