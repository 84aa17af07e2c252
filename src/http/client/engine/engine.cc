#include "http/client/engine/engine.h"

#include <algorithm>

#include "common_lib/frame/no_memory.h"
#include "http/client/engine/engine_steps.h"
#include "http/http_error.h"
#include "net/libnet/epoll.h"
#include "net/libnet/net_error.h"
#include "platform/net/wait_limit.h"

namespace http {
namespace {

using enum RequestState;

// The result of a call that passes more of a body that the server has refused.
constexpr int32_t kBodyRefused = 2;

int32_t Step(Request& request) {
  // clang-format off
  switch (request.state) {
    case kReady:             return BeginAttempt(request);
    case kResolving:         return Resolve(request);
    case kConnecting:        return Connect(request);
    case kRequestingTunnel:  return RequestTunnel(request);
    case kAwaitingTunnel:    return AwaitTunnel(request);
    case kHandshaking:       return Handshake(request);
    case kSendingHeader:     return SendHeader(request);
    case kBodyWanted:        return TakePiece(request);
    case kSendingChunkSize:  return SendChunkSize(request);
    case kSendingPiece:      return SendPiece(request);
    case kSendingChunkEnd:   return SendChunkEnd(request);
    case kAwaitingResponse:  return AwaitResponse(request);
    case kEvaluating:        return Evaluate(request);
    case kSkippingChallenge:
    case kSkippingRedirect:  return SkipAndRepeat(request);
    case kBodyReady:         return request.upload.cut_short ? kBodyRefused : kCallDone;
    case kEnded:             return request.upload.cut_short ? kBodyRefused : kAlreadySent;
    case kFailed:            return request.last_error;
  }
  // clang-format on
  return kInternalError;
}

// Returns whether a step may have failed only because the server had closed an old socket before
// the request came. The request is then sent again on a new socket.
bool BlamesOldSocket(const Request& request, int32_t failure) {
  // After a time-out the server may still be working on the request, and must not get it twice.
  if (!request.socket_in_doubt || failure == kTimedOut) return false;
  return failure != kWouldBlock && failure != kAborted && failure != net::kAborted &&
         failure != kNoMemory && failure != kBadArgument && failure != kBadMethod;
}

// A server may refuse a body before it has all of it, and then close the connection or take no more
// bytes. Returns whether such a refusal has come. Another early answer doesn't count: the caller
// would take it for a success, although a part of the body is lost.
bool TakeEarlyRefusal(Request& request) {
  const RequestState sending = request.state;
  if (sending < kSendingChunkSize || sending > kSendingChunkEnd) return false;
  const platform::WaitLimit no_wait(std::chrono::seconds(0));
  while (request.state == sending) {
    if (AwaitResponse(request) < 0) return false;
  }
  request.response.close = request.upload.cut_short = true;
  return request.response.status >= 400;
}

int32_t Run(Request& request) {
  int32_t result = kGoOn;
  while (result == kGoOn) {
    if (request.aborted && request.state < kEnded) return kAborted;
    if (request.IsLate()) return kTimedOut;
    result = Step(request);
    if (result < 0 && BlamesOldSocket(request, result) && request.CanRepeatAs(request.method)) {
      result = OpenNewSocket(request);
    } else if (result < 0 && result != kWouldBlock && TakeEarlyRefusal(request)) {
      result = kGoOn;
    }
  }
  return result == kCallDone ? 0 : result;
}

// Ends every send and read: fails the request if `result` is a failure, and otherwise tells the
// request's epoll handle what it waits for next.
int32_t Conclude(Request& request, int32_t result) {
  if (result < 0 && result != kWouldBlock) {
    return Fail(request, request.IsLate() ? kTimedOut : result);
  }
  const int32_t watched = UpdateWatch(request);
  return watched < 0 ? Fail(request, watched) : result;
}

int32_t ReadBody(Request& request, std::span<char> room) {
  if (request.aborted) return kAborted;
  if (request.IsLate()) return kTimedOut;
  const platform::WaitLimit limit(request.deadline);
  ResponseBody& body = *request.body;
  const int32_t size = body.Read(request.transport(), room);
  if (body.ended()) {
    EndExchange(request);
    return size;
  }
  if (body.failure() == 0 || request.settings.transport.non_blocking) return size;
  // The caller takes a short read for the end of the body. The bytes that came before a failure are
  // therefore returned only if the server has closed the connection there.
  return request.transport().peer_has_closed() ? size : body.failure();
}

// Starts the time that the whole exchange may take, if this is its first send.
void StartTime(Request& request) {
  const std::chrono::microseconds timeout(request.settings.exchange_timeout);
  if (timeout.count() == 0 || request.deadline != platform::WaitLimit::kNone) return;
  request.deadline = platform::WaitLimit::Clock::now() + timeout;
}

bool WantsToWrite(RequestState state) {
  return state == kConnecting || state == kRequestingTunnel ||
         (state >= kSendingHeader && state < kAwaitingResponse);
}

}  // namespace

int32_t _kroHttpSendRequest(Request& request, std::string_view data) {
  if (request.in_send) return kBusy;
  if (request.state == kFailed) return request.last_error;
  request.in_send = true;
  request.upload.data = data;
  StartTime(request);
  const platform::WaitLimit limit(request.deadline);
  const int32_t result = frame::OrNoMemory(kNoMemory, [&] { return Run(request); });
  request.upload.data = {};
  request.in_send = false;
  return Conclude(request, result);
}

int32_t _kroHttpReadData(Request& request, std::span<char> room) {
  if (request.state < kBodyReady) return kNoResponseYet;
  if (request.state == kFailed) return request.last_error;
  if (request.method == KRO_HTTP_METHOD_HEAD) return kReadOfHead;
  if (request.state == kEnded) return 0;
  room = room.first(std::min<size_t>(room.size(), INT32_MAX));
  return Conclude(request, ReadBody(request, room));
}

int32_t _kroHttpRequestHasResponseHeader(const Request& request) {
  if (request.state < kEvaluating) return kNoResponseYet;
  return request.state == kFailed ? request.last_error : 0;
}

int32_t Fail(Request& request, int32_t error) {
  // After an abort the layers below may have returned any failure.
  const bool aborted = error == net::kAborted || (request.aborted && request.state < kEnded);
  const bool at_proxy =
      request.proxy.enabled && request.state >= kResolving && request.state <= kAwaitingTunnel;
  request.state = kFailed;
  request.last_error = aborted ? kAborted : error;
  request.GiveLeaseBack(false);
  request.body.reset();
  return at_proxy ? kProxyFailed : request.last_error;
}

int32_t UpdateWatch(Request& request) {
  if (!request.has_lease()) return 0;
  const bool non_blocking = request.settings.transport.non_blocking;
  const auto handle = non_blocking ? request.settings.epoll.lock() : nullptr;
  if (handle == nullptr) {
    request.transport().Unwatch();
    // Without a handle the caller can still try again until the socket is ready. That doesn't help
    // a lookup, which only makes progress while somebody waits on the handle.
    return request.state == kResolving ? kBadArgument : 0;
  }
  const uint32_t events = WantsToWrite(request.state) ? KRO_NET_EPOLLOUT : KRO_NET_EPOLLIN;
  const bool has_bytes = request.body && request.body->HasBufferedBytes();
  return request.transport().Watch(handle, request.id, events, has_bytes);
}

}  // namespace http
