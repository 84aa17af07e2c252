// A request: one HTTP exchange, with its repetitions for credentials and redirects. This file holds
// what a request knows; engine/engine.h moves it from state to state.
#pragma once

#include <cstdint>
#include <memory>
#include <memory_resource>
#include <optional>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "http/client/objects/connection.h"
#include "http/client/objects/context.h"
#include "http/client/objects/response_body.h"
#include "http/client/objects/settings.h"
#include "http/header/request_header.h"
#include "http/header/response_block.h"
#include "http/header/response_fields.h"
#include "http/redirect/redirect.h"
#include "platform/net/wait_limit.h"

namespace http {

// The states of a request, in the order in which it passes them.
enum class RequestState {
  kReady,  // nothing is sent yet, or the request is about to be repeated
  kResolving,
  kConnecting,
  kRequestingTunnel,
  kAwaitingTunnel,
  kHandshaking,
  kSendingHeader,
  kBodyWanted,  // the caller has to give the next piece of the body
  kSendingChunkSize,
  kSendingPiece,
  kSendingChunkEnd,
  kAwaitingResponse,
  kEvaluating,         // from here on there is a response
  kSkippingChallenge,  // its body is dropped, before the request is repeated with credentials
  kSkippingRedirect,   // its body is dropped, before the request follows the redirect
  kBodyReady,          // the caller may read the body
  kEnded,              // the body has been read to its end
  kFailed,
};

// Whoever uses a request must hold its `lock`; calls/calls.h takes it for every call. Only Abort
// needs no lock. Functions that need memory throw std::bad_alloc if there is none.
class Request {
 public:
  // Begins with a copy of the connection's settings.
  Request(Context& owner, std::shared_ptr<Connection> connection);
  // Closes the connection's socket if the request still has the lease.
  ~Request();

  // The connection that the request was created on.
  Connection& origin() const { return *origin_; }

  // The connection that serves the request now. It differs from origin() after a redirect to
  // another server.
  Connection& connection() const { return *connection_; }

  // Creates a new connection to `server`, with the request's settings, and lets it serve the
  // request. The request must not have a lease.
  void MoveTo(const Server& server) EXCLUDES(connection_lock_);

  // Takes the lease of connection(), so that no other request can use its socket. Waits for it at
  // most for the connect time-out, and not at all if the request is non-blocking. Returns 0, kBusy
  // or kAborted.
  int32_t TakeLease();

  // Gives the lease back, if the request has one, and closes the socket unless `keep_socket`.
  void GiveLeaseBack(bool keep_socket);

  bool has_lease() const { return has_lease_; }
  Transport& transport() const { return connection_->transport; }

  // Applies the request's settings to the socket, if the request has the lease.
  int32_t ConfigureTransport() {
    return has_lease_ ? transport().Configure(settings.transport) : 0;
  }

  // Sets the path, query and fragment that the request asks for. Dot segments are removed from the
  // path. Each text is cut after 16383 characters.
  void SetTarget(std::string_view new_path, std::string_view new_query,
                 std::string_view new_fragment);

  // Returns the URL that the request asks for now, without user name and password.
  std::pmr::string Url() const;

  // Returns the contents of the header for the server.
  RequestHead Head() const;

  // Returns the contents of the header for the proxy. If the server uses TLS, that is a CONNECT,
  // which asks for a tunnel to the server.
  RequestHead ProxyHead() const;

  // Returns whether the request can be sent again, with the method `next_method`. That is
  // impossible if it needs a body and the caller passed a part of that body in an earlier call,
  // because nothing keeps those parts.
  bool CanRepeatAs(KroHttpMethods next_method) const {
    return !HasBody(next_method) || upload.whole_body_at_hand();
  }

  // Makes the request fail with kAborted, from any thread and without `lock`. If `force` is set,
  // the connection's socket is aborted even if another request or none uses it.
  void Abort(bool force) EXCLUDES(connection_lock_);

  Context& context;
  int32_t id = 0;
  Lessee aborted = false;
  // Recursive, because a callback may make calls for its request.
  base::RecursiveMutex lock;

  KroHttpSettings settings;
  // The proxy of this attempt, from the connection's settings or from the console's.
  Proxy proxy;
  KroHttpMethods method = KRO_HTTP_METHOD_GET;
  std::pmr::string custom_method;
  std::pmr::string path;
  std::pmr::string query;     // with its "?"
  std::pmr::string fragment;  // with its "#"
  uint64_t content_length = 0;

  // When the whole exchange has to be over (kroHttpSetExchangeTimeOut). Set by the first send.
  platform::WaitLimit::Deadline deadline = platform::WaitLimit::kNone;
  bool IsLate() const {
    return deadline != platform::WaitLimit::kNone && platform::WaitLimit::Clock::now() >= deadline;
  }

  RequestState state = RequestState::kReady;
  int32_t last_error = 0;
  // A send is running. If a callback of that send begins another send, the new one fails with
  // kBusy.
  bool in_send = false;
  // The server that the request was last sent to. With a proxy, that is the proxy.
  net::ServerId last_server;
  // The socket was left open by an earlier exchange, and nothing has come from it in this one. The
  // server may therefore have closed it in the meantime.
  bool socket_in_doubt = false;

  // What is sent to the server.
  struct Upload {
    // Returns whether the running call was given every part of the body that has been sent.
    bool whole_body_at_hand() const { return earlier_bytes == 0 && data.size() >= piece_size; }

    std::pmr::string header;
    bool chunked = false;        // the header has announced a body in chunks
    std::string_view data = {};  // the part of the body that the running call was given
    size_t piece_size = 0;       // how much of `data` has to be sent
    size_t sent = 0;             // how much of the current state's text has been sent
    uint64_t earlier_bytes = 0;  // how much of the body earlier calls have sent
    bool cut_short = false;      // the server has answered before its end
  };
  Upload upload;

  int32_t interim_responses = 0;  // how many responses such as "100 Continue" have come
  ResponseBlock response_header;
  ResponseFields response;  // its texts are views into `response_header`
  std::optional<ResponseBody> body;
  std::pmr::string response_header_copy;  // for kroHttpGetAllResponseHeaders

  // The credentials for the server or for the proxy. Used by engine/auth_steps.cc.
  struct Login {
    AuthCache::Hold entry;   // was sent; the next response shows whether it is accepted
    bool answering = false;  // the header lines of this attempt answer a challenge
  };
  Login server_login;
  Login proxy_login;
  int32_t auth_retries = 0;  // how many challenges were answered
  bool url_credentials_tried = false;

  // Where the request goes next. Used by engine/redirect_steps.cc.
  struct Redirect {
    RedirectTarget target;
    KroHttpMethods method;
  };
  std::optional<Redirect> pending_redirect;
  int32_t redirects = 0;  // how many were followed

  // The "Cookie" line comes from the context's cookies, not from the caller. Used by
  // engine/cookie_steps.cc.
  bool cookies_from_jar = false;

 private:
  const std::shared_ptr<Connection> origin_;
  mutable base::Mutex connection_lock_;
  // Changed under both `lock` and `connection_lock_`. It may therefore be read under either of
  // them.
  std::shared_ptr<Connection> connection_;
  bool has_lease_ = false;
};

}  // namespace http
