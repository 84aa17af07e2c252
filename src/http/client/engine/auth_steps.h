// Adds user names and passwords to a request, and answers the challenges (401 and 407) of its
// server and its proxy. The engine calls these functions under the request's lock. If one returns a
// negative result or throws std::bad_alloc, the request fails.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// Adds the credentials that the proxy has accepted before, so that it need not ask for them. Called
// before each attempt that goes through a proxy.
int32_t _kroHttpSetProxyAuthInfo(Request& request);

// Adds the credentials that the server has accepted before, so that it need not ask for them.
// Called before each attempt.
int32_t _kroHttpSetAuthInfo(Request& request);

// Removes the credentials for the proxy. Called when an attempt goes through another proxy than the
// one before it, or through none.
void ForgetProxyCredentials(Request& request);

// Looks at a response, and answers it if it is a challenge. Called once for each response other
// than an interim one, and when a proxy refuses a tunnel to a TLS server (in the state
// kAwaitingTunnel).
//
// Returns 1 if the request now has credentials and has to be sent again. Returns 0 if the caller
// gets this response, which is always the case if the request can't be repeated (CanRepeatAs).
int32_t _kroHttpNeedRetryTransWithAuthInfo(Request& request);

}  // namespace http
