// One HTTP exchange, with its repetitions for credentials and redirects. engine.h moves it on.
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

// In the order in which a request passes them.
enum class RequestState {
  kReady,  // also before each repetition
  kResolving,
  kConnecting,
  kRequestingTunnel,
  kAwaitingTunnel,
  kHandshaking,
  kSendingHeader,
  kBodyWanted,  // the caller's next piece
  kSendingChunkSize,
  kSendingPiece,
  kSendingChunkEnd,
  kAwaitingResponse,
  kEvaluating,         // from here on there is a response
  kSkippingChallenge,  // its body, before the request is repeated
  kSkippingRedirect,
  kBodyReady,
  kEnded,
  kFailed,
};

// Whoever is given a Request& holds its `lock`, as calls.h sees to; only Abort does without.
// What needs memory throws std::bad_alloc.
class Request {
 public:
  // With a copy of the connection's settings.
  Request(Context& owner, std::shared_ptr<Connection> connection);
  // An exchange that is not over takes its socket with it.
  ~Request();

  // The connection that the request was made on, and the one that serves it now.
  Connection& origin() const { return *origin_; }
  Connection& connection() const { return *connection_; }
  // Goes on with a new connection of its own, made with the request's settings, and names that in
  // "Host". Only while the request has no lease, as in the steps of redirect_steps.h.
  void MoveTo(const Server& server) EXCLUDES(connection_lock_);

  // Of connection(). Taking waits as the settings say: kBusy, kAborted. Giving back closes the
  // socket unless it is to be kept, and does nothing without a lease.
  int32_t TakeLease();
  void GiveLeaseBack(bool keep_socket);
  bool has_lease() const { return has_lease_; }
  Transport& transport() const { return connection_->transport; }
  // Hands changed settings to the transport, if the request has it.
  int32_t ConfigureTransport() {
    return has_lease_ ? transport().Configure(settings.transport) : 0;
  }

  // Each is cut after 16383 characters; the path loses its dot segments.
  void SetTarget(std::string_view new_path, std::string_view new_query,
                 std::string_view new_fragment);
  // What is asked for now, without credentials.
  std::pmr::string Url() const;
  // The request as the server sees it, and as the proxy does: for TLS that is a CONNECT.
  RequestHead Head() const;
  RequestHead ProxyHead() const;

  // Whether it can be sent once more as `next_method`: not with a body of which the caller has
  // given a piece in an earlier call, since nothing keeps those.
  bool CanRepeatAs(KroHttpMethods next_method) const {
    return !HasBody(next_method) || upload.whole_body_at_hand();
  }

  // From any thread.
  void Abort(bool force) EXCLUDES(connection_lock_);

  Context& context;
  int32_t id = 0;
  Lessee aborted = false;
  base::RecursiveMutex lock;  // callbacks may make calls for their request

  KroHttpSettings settings;
  // The connection's or the system's, as it was when this attempt began.
  Proxy proxy;
  KroHttpMethods method = KRO_HTTP_METHOD_GET;
  std::pmr::string custom_method;
  std::pmr::string path;
  std::pmr::string query;     // with its "?"
  std::pmr::string fragment;  // with its "#"
  uint64_t content_length = 0;

  // Of the whole exchange, from its first send on.
  platform::WaitLimit::Deadline deadline = platform::WaitLimit::kNone;
  bool IsLate() const {
    return deadline != platform::WaitLimit::kNone && platform::WaitLimit::Clock::now() >= deadline;
  }

  RequestState state = RequestState::kReady;
  int32_t last_error = 0;
  bool in_send = false;  // a call is in the engine, perhaps in a callback
  // The socket is from an earlier exchange and has given nothing in this one: it may be dead.
  bool socket_in_doubt = false;

  struct Upload {
    bool whole_body_at_hand() const { return earlier_bytes == 0 && data.size() >= piece_size; }

    std::pmr::string header;
    bool chunked = false;        // as the header has said
    std::string_view data = {};  // the caller's, during its call
    size_t piece_size = 0;       // how much of `data` goes out
    size_t sent = 0;             // of whatever the state is sending
    uint64_t earlier_bytes = 0;  // of the body, from calls that have returned
  };
  Upload upload;

  int32_t interim_responses = 0;
  ResponseBlock response_header;
  ResponseFields response;  // its texts lie in the header
  std::optional<ResponseBody> body;
  std::pmr::string response_header_copy;  // for the caller

  // Of auth_steps.h.
  struct Login {
    AuthCache::Hold entry;   // on trial until the next response
    bool answering = false;  // a header line answers this side's last challenge
  };
  Login server_login;
  Login proxy_login;
  int32_t auth_retries = 0;
  bool url_credentials_tried = false;

  // Of redirect_steps.h.
  struct Redirect {
    RedirectTarget target;
    KroHttpMethods method;
  };
  std::optional<Redirect> pending_redirect;
  int32_t redirects = 0;

  // Of cookie_steps.h: the "Cookie" line is not the caller's own.
  bool cookies_from_jar = false;

 private:
  const std::shared_ptr<Connection> origin_;
  // Changed under both locks, read under either.
  mutable base::Mutex connection_lock_;
  std::shared_ptr<Connection> connection_;
  bool has_lease_ = false;
};

}  // namespace http
