// Joins the context's cookies to a request. The engine calls these under the request's lock, and
// fails the request on a negative result or std::bad_alloc.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// Before the header of each attempt is built, after the credentials were added.
void _kroHttpAddCookieHeader(Request& request);

// After each header from the server, interim ones too; not for a proxy's answer to CONNECT.
int32_t StoreCookies(Request& request);

// Before the request is repeated with credentials or for a redirect. Leaves a line of the caller.
void RemoveCookieHeader(Request& request);

}  // namespace http
