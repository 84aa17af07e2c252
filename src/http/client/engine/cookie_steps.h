// Joins the context's cookies to a request. The engine calls these under the request's lock. None
// of them fails: a cookie that there is no memory for is left out.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// Before the header of each attempt is built, after the credentials were added.
void _kroHttpAddCookieHeader(Request& request);

// After each header from the server, interim ones too; not for a proxy's answer to CONNECT.
void StoreCookies(Request& request);

// Before the request is repeated with credentials or for a redirect. Leaves a line of the caller.
void RemoveCookieHeader(Request& request);

}  // namespace http
