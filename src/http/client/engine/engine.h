// Moves a request through its states, as far as each call of its owner lets it. http.h says what
// callers may rely on. All here runs under the request's lock, also while it waits.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "http/client/objects/request.h"

namespace http {

int32_t _kroHttpSendRequest(Request& request, std::string_view data);
int32_t _kroHttpReadData(Request& request, std::span<char> room);

// 0, kNoResponseYet, or the last error of a request that has failed.
int32_t _kroHttpRequestHasResponseHeader(const Request& request);

// Ends the request for good, and returns what its caller is told.
int32_t Fail(Request& request, int32_t error);

// Has the request's epoll handle watch for what the request needs next, if it is non-blocking.
int32_t UpdateWatch(Request& request);

}  // namespace http
