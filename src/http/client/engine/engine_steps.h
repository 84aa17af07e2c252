// The work of each state of a request, for engine.cc.
//
// A step returns kGoOn when it has set the next state, kCallDone when it is the caller's turn,
// kWouldBlock when it is to be run again, or a failure. It may throw std::bad_alloc.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

constexpr int32_t kGoOn = 0;
constexpr int32_t kCallDone = 1;

inline int32_t GoTo(Request& request, RequestState state) {
  request.state = state;
  request.upload.sent = 0;
  return kGoOn;
}

// engine_opening.cc: from nothing to a socket that reaches the server.
int32_t BeginAttempt(Request& request);
int32_t OpenNewSocket(Request& request);
int32_t Resolve(Request& request);
int32_t Connect(Request& request);
int32_t RequestTunnel(Request& request);
int32_t AwaitTunnel(Request& request);
int32_t Handshake(Request& request);

// engine_sending.cc
int32_t BeginHeader(Request& request);
int32_t SendHeader(Request& request);
int32_t TakePiece(Request& request);
int32_t SendChunkSize(Request& request);
int32_t SendPiece(Request& request);
int32_t SendChunkEnd(Request& request);
// Sends what is left of `bytes`; 0 when all is sent.
int32_t SendRest(Request& request, std::string_view bytes, bool no_delay);

// engine_response.cc
int32_t AwaitResponse(Request& request);
int32_t Evaluate(Request& request);
int32_t SkipAndRepeat(Request& request);
// Receives and reads one header that answers `head`; 0 when it is there.
int32_t ReceiveHeader(Request& request, const RequestHead& head);
// Drops the response, for another attempt. The request has no lease.
int32_t Repeat(Request& request);
// The body is read to its end.
void EndExchange(Request& request);

}  // namespace http
