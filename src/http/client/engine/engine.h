// The engine moves a request through its states (RequestState). Each call moves it as far as
// possible, until the caller has to provide or read data. http.h says what callers may rely on. All
// functions run under the request's lock, which is held even while a call waits for the network.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "http/client/objects/request.h"

namespace http {

// Does the work of kroHttpSendRequest.
int32_t _kroHttpSendRequest(Request& request, std::string_view data);

// Does the work of kroHttpReadData.
int32_t _kroHttpReadData(Request& request, std::span<char> room);

// Returns 0 if the response's header has come, kNoResponseYet if it has not, or the last error of a
// request that has failed.
int32_t _kroHttpRequestHasResponseHeader(const Request& request);

// Ends the request for good because of `error`, and returns the result for its caller.
int32_t Fail(Request& request, int32_t error);

// Tells the epoll handle of a non-blocking request what the request waits for next.
int32_t UpdateWatch(Request& request);

}  // namespace http
