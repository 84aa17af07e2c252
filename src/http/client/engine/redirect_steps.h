// Moves a request to where its server says. The engine calls these under the request's lock, and
// fails the request on a negative result or std::bad_alloc.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// First of all in each attempt, before the request has a lease: follows remembered redirects.
int32_t _kroHttpReferRedirectCache(Request& request);

// Once for each final response that is no answered challenge. 1: it is to be followed. 0: the
// response stands, as it must unless Request::CanRepeatAs.
int32_t _kroHttpNeedRetryTransWithRedirectConn(Request& request);

// After that 1, when the body is skipped and the lease given back: moves the request. The
// response's header and fields are still there; the engine drops them and sends again.
int32_t _kroHttpPrepareRedirect(Request& request);

}  // namespace http
