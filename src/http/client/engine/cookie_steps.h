// Adds the context's cookies to a request, and stores those that its server sends. The engine calls
// these functions under the request's lock. They never fail: if there is no memory for a cookie, it
// is left out.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

// Adds the "Cookie" line to the request's header lines. Called before each attempt.
void _kroHttpAddCookieHeader(Request& request);

// Stores the cookies of a response's header. Called for each header that the server sends, interim
// ones included, but not for a proxy's answer to CONNECT.
void StoreCookies(Request& request);

// Removes the line that _kroHttpAddCookieHeader has added; a "Cookie" line that the caller has
// added stays. Called before the request is repeated with credentials or for a redirect.
void RemoveCookieHeader(Request& request);

}  // namespace http
