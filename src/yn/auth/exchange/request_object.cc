#include "yn/auth/exchange/request_object.h"

#include <cstring>
#include <utility>

#include "http/client/http.h"

namespace kro::yn::auth {
namespace {

int32_t ApplyTimeouts(int32_t id, const Request::Timeouts& timeouts) {
  int32_t result = 0;
  const auto apply = [&](auto set, auto value) {
    if (result >= 0 && value != 0) result = set(id, value);
  };
  apply(kroHttpSetResolveRetry, timeouts.resolve_retries);
  apply(kroHttpSetResolveTimeOut, timeouts.resolve);
  apply(kroHttpSetConnectTimeOut, timeouts.connect);
  apply(kroHttpSetSendTimeOut, timeouts.send);
  apply(kroHttpSetRecvTimeOut, timeouts.receive);
  return result;
}

int32_t Prepare(int32_t id, const Message& message) {
  if (message.own_issuers_only) {
    kroHttpsEnableOptionPrivate(id, KRO_SSL_OPTIONS_DEFAULT | KRO_SSL_OPTION_OWN_ISSUERS_ONLY);
  }
  int32_t result = kroHttpSetAutoRedirect(id, 0);
  const auto add = [&](const char* name, const char* value) {
    if (result >= 0) result = kroHttpAddRequestHeader(id, name, value, KRO_HTTP_HEADER_OVERWRITE);
  };
  for (const auto& [name, value] : message.headers) {
    if (value != nullptr) add(name, value);
  }
  if (message.form.size() != 0) add("Content-Type", "application/x-www-form-urlencoded");
  return result;
}

}  // namespace

void Request::SetTimeouts(const Timeouts& timeouts) {
  base::Lock hold(lock_);
  timeouts_ = timeouts;
}

int32_t Request::Abort() {
  base::Lock hold(lock_);
  aborted_ = true;
  return http_request_ == 0 ? 0 : kroHttpAbortRequest(http_request_);
}

void Request::Release() {
  if (--uses_ != 0) return;
  const KroYnAllocator allocator = config_.allocator;
  this->~Request();
  allocator.Free(this);
}

int32_t Request::Send(const Message& message, Answer& answer) {
  const Buffer work = AllocateBuffer(&config_.allocator, 2 * message.room);
  if (work == nullptr) return KRO_YN_AUTH_ERROR_NO_WORK_MEMORY;
  char* const url = work.get();
  char* const body = url + message.room;
  int32_t result = message.Write({url, message.room}, {body, message.room});
  if (result < 0) return result;

  const size_t size = strlen(body);
  const int32_t id = Open(size == 0 ? KRO_HTTP_METHOD_GET : KRO_HTTP_METHOD_POST, url, size);
  if (id < 0) return id;
  if ((result = Prepare(id, message)) < 0) return result;
  result = kroHttpSendRequest(id, size == 0 ? nullptr : body, size);
  // A challenge that the HTTP library can't meet is an answer like any other.
  if (result < 0 && result != http::kUnknownAuthType) return result;
  return answer.Begin(id);
}

int32_t Request::Open(int32_t method, const char* url, size_t body_size) {
  const int32_t connection = kroHttpCreateConnectionWithURL(config_.http_template, url, 0);
  if (connection < 0) return connection;
  connection_ = connection;
  const int32_t id = kroHttpCreateRequestWithURL(connection, method, url, body_size);
  if (id < 0) return id;
  Timeouts timeouts;
  {
    base::Lock hold(lock_);
    http_request_ = id;
    if (aborted_) return KRO_YN_AUTH_ERROR_ABORTED;
    timeouts = timeouts_;
  }
  const int32_t result = ApplyTimeouts(id, timeouts);
  return result < 0 ? result : id;
}

void Request::Close() {
  int32_t id;
  {
    base::Lock hold(lock_);
    id = std::exchange(http_request_, 0);
  }
  if (id != 0) kroHttpDeleteRequest(id);
  if (connection_ != 0) kroHttpDeleteConnection(connection_);
}

}  // namespace kro::yn::auth
