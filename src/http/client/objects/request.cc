#include "http/client/objects/request.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/byte_writer.h"
#include "http/uri/uri.h"
#include "http/uri/uri_parts.h"

namespace http {

Request::Request(Context& owner, std::shared_ptr<Connection> connection)
    : context(owner),
      settings(owner.memory),
      proxy(owner.memory),
      custom_method(owner.memory),
      path(owner.memory),
      query(owner.memory),
      fragment(owner.memory),
      upload{.header = std::pmr::string(owner.memory)},
      response_header(owner.memory),
      response_header_copy(owner.memory),
      origin_(connection),
      connection_(std::move(connection)) {
  origin_->settings.With([&](const KroHttpSettings& inherited) { settings.CopyFrom(inherited); });
  proxy = settings.proxy;
}

Request::~Request() {
  GiveLeaseBack(false);
  if (const auto handle = settings.epoll.lock()) handle->Detach(id);
}

void Request::MoveTo(const Server& server) {
  std::shared_ptr<Connection> other = context.Make<Connection>(context.memory, server, settings);
  other->NameHostIn(settings.headers);
  base::Lock hold(connection_lock_);
  connection_.swap(other);
}

int32_t Request::TakeLease() {
  const TransportOptions& options = settings.transport;
  std::chrono::nanoseconds patience =
      std::chrono::microseconds(options.non_blocking ? 0 : options.connect_timeout);
  if (deadline != platform::WaitLimit::kNone) {
    patience = std::min(patience, deadline - platform::WaitLimit::Clock::now());
  }
  const int32_t result = connection_->Lease(aborted, platform::After(patience));
  has_lease_ = result == 0;
  return result;
}

void Request::GiveLeaseBack(bool keep_socket) {
  if (!std::exchange(has_lease_, false)) return;
  if (!keep_socket) transport().Close();
  const bool watched = keep_socket && settings.transport.non_blocking;
  connection_->Release(watched ? settings.epoll.lock() : nullptr);
}

void Request::SetTarget(std::string_view new_path, std::string_view new_query,
                        std::string_view new_fragment) {
  constexpr size_t kLongest = 16383;
  new_path = new_path.substr(0, kLongest);
  std::pmr::string swept(new_path.size(), '\0', context.memory);
  swept.resize(SweepPath(new_path, swept.data()) - swept.data());
  path = std::move(swept);
  query = new_query.substr(0, kLongest);
  fragment = new_fragment.substr(0, kLongest);
}

std::pmr::string Request::Url() const {
  UriParts parts;
  parts.scheme = connection_->tls ? "https" : "http";
  parts.hostname = connection_->host;
  parts.port = connection_->port;
  parts.path = path;
  parts.query = query;
  parts.fragment = fragment;
  std::pmr::string url(context.memory);
  base::WriteAll(url, [&](base::ByteWriter& writer) { WriteUri(parts, KRO_HTTP_URI_ALL, writer); });
  return url;
}

RequestHead Request::Head() const {
  return {.method = method,
          .custom_method = custom_method,
          .http_1_0 = settings.http_1_0,
          .tls = connection_->tls,
          .proxy = proxy.enabled,
          .keep_alive = settings.keep_alive,
          .host = connection_->host,
          .port = connection_->port,
          .path = path,
          .query = query,
          .fragment = fragment,
          .content_length = content_length,
          // A request without a body must not announce chunks: the server would wait for them.
          .chunked = settings.chunked && HasBody(method),
          .accept_gzip = settings.accept_gzip};
}

RequestHead Request::ProxyHead() const {
  RequestHead head = Head();
  if (head.tls) {
    head.method = KRO_HTTP_METHOD_CONNECT;
    head.chunked = false;
  }
  return head;
}

void Request::Abort(bool force) {
  // If the request is just moving to another connection, the flag stops it when it takes the lease.
  aborted = true;
  base::Lock hold(connection_lock_);
  connection_->Abort(aborted, force);
}

}  // namespace http
