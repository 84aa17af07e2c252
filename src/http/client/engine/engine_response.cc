// The steps that receive a response's header and decide what follows from it: the caller reads the
// body, or the request is sent again.

#include "http/client/engine/auth_steps.h"
#include "http/client/engine/cookie_steps.h"
#include "http/client/engine/engine_steps.h"
#include "http/client/engine/redirect_steps.h"
#include "http/http_error.h"
#include "platform/net/wait_limit.h"

namespace http {
namespace {

using enum RequestState;

// Without this limit, a server could keep a request waiting forever: each interim response restarts
// the time-out.
constexpr int32_t kMostInterimResponses = 100;

// After this time, a new socket is quicker.
constexpr std::chrono::seconds kPatienceWithUnwantedBody(1);

// Waits for the next bytes of a header, and lets `bytes` refer to them. Returns kBadResponse if the
// server has closed the connection instead.
int32_t PeekHeader(Request& request, std::string_view& bytes, size_t at_least) {
  const int32_t size = request.transport().Peek(bytes, at_least);
  if (size > 0) request.socket_in_doubt = false;
  return size == 0 || size == kBufferTooSmall ? kBadResponse : size;
}

int32_t ReceiveHeaderBytes(Request& request) {
  ResponseBlock& header = request.response_header;
  std::string_view bytes;
  if (header.text().empty() && request.settings.accept_http_0_9) {
    constexpr size_t kStart = std::string_view("HTTP/").size();
    if (const int32_t size = PeekHeader(request, bytes, kStart); size < 0) return size;
    ThrowIfNoMemory(header.AcceptHttp09(bytes.substr(0, kStart)));
  }
  while (!header.complete()) {
    const int32_t size = PeekHeader(request, bytes, 1);
    if (size < 0) return size;
    const int32_t result = header.Take(bytes, request.settings.header_size_limit);
    if (result < 0) return result;
    request.transport().Consume(size - bytes.size());
  }
  return 0;
}

// Returns how many bytes of a gzip body are received at once. Each piece costs a call to the
// socket, so the pieces are larger if the context has much memory left.
size_t GzipInputSize(const Request& request) {
  const bool roomy = request.response.gzip && request.context.pool->GetFreeSize() >= (128 << 10);
  return std::max<size_t>(request.settings.receive_block_size, roomy ? 32 << 10 : 0);
}

bool WantsToKeepSocket(const Request& request) {
  return request.settings.keep_alive && !request.response.close &&
         !request.body->ends_with_connection();
}

void LeaveConnection(Request& request) {
  request.GiveLeaseBack(WantsToKeepSocket(request) && request.body->frees_connection());
  request.body.reset();
}

}  // namespace

int32_t ReceiveHeader(Request& request, const RequestHead& head) {
  if (request.response_header.complete()) {
    request.response = {};
    request.response_header.Clear();
  }
  if (const int32_t result = ReceiveHeaderBytes(request); result < 0) return result;
  const int32_t result = ReadResponseFields(request.response_header.text(), head, request.response);
  const bool interim = result == 0 && request.response.interim();
  return interim && ++request.interim_responses > kMostInterimResponses ? kBadResponse : result;
}

int32_t AwaitResponse(Request& request) {
  if (const int32_t result = ReceiveHeader(request, request.Head()); result < 0) return result;
  StoreCookies(request);
  if (request.response.interim()) return kGoOn;
  // This comes before a redirect can change the method, because the response to a HEAD has no body.
  request.body.emplace(request.response, request.method, request.context.memory,
                       GzipInputSize(request));
  return GoTo(request, kEvaluating);
}

// This step must never wait. Otherwise it would run again, and call the caller's callbacks a second
// time.
int32_t Evaluate(Request& request) {
  if (const int32_t retry = _kroHttpNeedRetryTransWithAuthInfo(request); retry != 0) {
    return retry < 0 ? retry : GoTo(request, kSkippingChallenge);
  }
  if (const int32_t follow = _kroHttpNeedRetryTransWithRedirectConn(request); follow != 0) {
    return follow < 0 ? follow : GoTo(request, kSkippingRedirect);
  }
  GoTo(request, kBodyReady);
  if (request.body->ended()) EndExchange(request);
  return kCallDone;
}

int32_t SkipAndRepeat(Request& request) {
  // Nobody wants this body. It is only read so that the socket can serve the next request. If it is
  // damaged or comes too slowly, the socket is closed instead, and the request continues.
  if (WantsToKeepSocket(request)) {
    const platform::WaitLimit limit(kPatienceWithUnwantedBody);
    if (request.body->Skip(request.transport()) == kWouldBlock) return kWouldBlock;
  }
  LeaveConnection(request);
  if (request.state == kSkippingRedirect) {
    if (const int32_t result = _kroHttpPrepareRedirect(request); result < 0) return result;
  }
  return Repeat(request);
}

int32_t Repeat(Request& request) {
  request.response = {};
  request.response_header_copy.clear();
  RemoveCookieHeader(request);
  return GoTo(request, kReady);
}

void EndExchange(Request& request) {
  LeaveConnection(request);
  GoTo(request, kEnded);
}

}  // namespace http
