// The engine moves a request through its states (RequestState), as far as each call of the
// request's owner allows. http.h says what callers may rely on. All of it runs under the request's
// lock, which is also held while a call waits for the network.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "http/client/objects/request.h"

namespace http {

// The work of kroHttpSendRequest.
int32_t _kroHttpSendRequest(Request& request, std::string_view data);

// The work of kroHttpReadData.
int32_t _kroHttpReadData(Request& request, std::span<char> room);

// Returns 0 if the response's header has come, kNoResponseYet if it has not, or the last error of a
// request that has failed.
int32_t _kroHttpRequestHasResponseHeader(const Request& request);

// Ends the request for good because of `error`, and returns what its caller is to be told.
int32_t Fail(Request& request, int32_t error);

// Tells the epoll handle of a non-blocking request what the request waits for next.
int32_t UpdateWatch(Request& request);

}  // namespace http
