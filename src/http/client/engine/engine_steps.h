// The steps of the engine: for each state of a request (RequestState), the function that does the
// work of that state. engine.cc calls them.
//
// A step returns kGoOn when it has set the next state, and kCallDone when the public call must
// return because its caller has to provide or read data. It returns kWouldBlock to be called again
// later, and any other negative result to fail the request. It may throw std::bad_alloc.
#pragma once

#include <cstdint>

#include "http/client/objects/request.h"

namespace http {

constexpr int32_t kGoOn = 0;
constexpr int32_t kCallDone = 1;

// Sets the next state.
inline int32_t GoTo(Request& request, RequestState state) {
  request.state = state;
  request.upload.sent = 0;
  return kGoOn;
}

// Opening, in engine_opening.cc.

// Chooses the proxy, adds credentials and cookies, and decides whether the connection's socket can
// be used again. The step of kReady.
int32_t BeginAttempt(Request& request);
// Closes the connection's socket, and begins to open a new one.
int32_t OpenNewSocket(Request& request);
// Looks up the address of the server or of the proxy. The step of kResolving.
int32_t Resolve(Request& request);
// Connects to the address that Resolve has found. The step of kConnecting.
int32_t Connect(Request& request);
// Asks the proxy for a tunnel to a TLS server. The step of kRequestingTunnel.
int32_t RequestTunnel(Request& request);
// Reads the proxy's answer to RequestTunnel. The step of kAwaitingTunnel.
int32_t AwaitTunnel(Request& request);
// Performs the TLS handshake. The step of kHandshaking.
int32_t Handshake(Request& request);

// Sending, in engine_sending.cc.

// Builds the request's header, once the socket is connected to the server.
int32_t BeginHeader(Request& request);
// Sends the header. The step of kSendingHeader.
int32_t SendHeader(Request& request);
// Takes the next piece of the body from the caller. The step of kBodyWanted.
int32_t TakePiece(Request& request);
// Sends the line before a chunk of the body. The step of kSendingChunkSize.
int32_t SendChunkSize(Request& request);
// Sends the piece that TakePiece has taken. The step of kSendingPiece.
int32_t SendPiece(Request& request);
// Sends the line end after a chunk of the body. The step of kSendingChunkEnd.
int32_t SendChunkEnd(Request& request);
// Sends what is left of `bytes`, and returns 0 when all is sent. If `no_delay` is set, the last
// packet doesn't wait for more bytes.
int32_t SendRest(Request& request, std::string_view bytes, bool no_delay);

// Receiving, in engine_response.cc.

// Receives the response's header. The step of kAwaitingResponse.
int32_t AwaitResponse(Request& request);
// Decides whether the caller gets the response, or the request is sent again because of a challenge
// or a redirect. The step of kEvaluating.
int32_t Evaluate(Request& request);
// Drops the response's body and sends the request again. The step of kSkippingChallenge and
// kSkippingRedirect.
int32_t SkipAndRepeat(Request& request);
// Receives one header and reads its fields, and returns 0 when that is done. `head` describes the
// request that this header answers.
int32_t ReceiveHeader(Request& request, const RequestHead& head);
// Forgets the response and goes back to kReady. The request must not have a lease
// (Request::TakeLease).
int32_t Repeat(Request& request);
// Gives the connection back, when the body has been read to its end.
void EndExchange(Request& request);

}  // namespace http
