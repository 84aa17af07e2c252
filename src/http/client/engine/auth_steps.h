// Joins credentials to a request. The engine calls these under the request's lock, and fails the
// request on a negative result or std::bad_alloc.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// Before the header of each attempt is built, when its connection and `request.proxy` are settled:
// add the credentials that have worked before. The first only if a proxy is in use.
int32_t _kroHttpSetProxyAuthInfo(Request& request);
int32_t _kroHttpSetAuthInfo(Request& request);

// When an attempt has another proxy than the one before it, or none.
void ForgetProxyCredentials(Request& request);

// Once for each final response, and for a 407 that answers CONNECT (the state is then
// kAwaitingTunnel). 1: the request's header lines now answer the challenge, and the engine drops
// the response and sends again. 0: the response stands, as it must unless Request::CanRepeatAs.
int32_t _kroHttpNeedRetryTransWithAuthInfo(Request& request);

}  // namespace http
