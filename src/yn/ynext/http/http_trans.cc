#include "yn/ynext/http/http_trans.h"

#include <algorithm>
#include <utility>

#include "yn/ynext/http/http_connection_pool.h"
#include "yn/ynext/panic.h"

namespace kro::yn {
namespace {

constexpr int32_t kKeepAlive = 1;
constexpr uint32_t kDrainSize = 32768;

// Stores the id of a new connection, or returns the failure.
int32_t Keep(int32_t result, int32_t* id) {
  if (result > 0) *id = result;
  return std::min(result, 0);
}

}  // namespace

int32_t HttpTrans::Open(const HttpTemplate& tmpl, HttpConnectionPool* pool, auto connect,
                        auto create_request) {
  if (IsInit()) return KRO_YN_EXT_ERROR_ALREADY_INITIALIZED;
  KRO_YN_ASSERT(tmpl.IsInit());
  pool_ = pool;
  int32_t result = connect();
  if (result == 0) result = exchange_.Adopt(create_request(), pool == nullptr ? connection_ : 0);
  if (result < 0) Destroy();
  return result;
}

int32_t HttpTrans::Init(const HttpTemplate& tmpl, int32_t method, const char* url,
                        uint64_t content_length) {
  return Init(tmpl, nullptr, method, url, content_length);
}

int32_t HttpTrans::Init(const HttpTemplate& tmpl, HttpConnectionPool* pool, int32_t method,
                        const char* url, uint64_t content_length) {
  const auto connect = [&] {
    if (pool != nullptr) return pool->GetConnection(tmpl, url, &connection_);
    return Keep(kroHttpCreateConnectionWithURL(tmpl.GetId(), url, kKeepAlive), &connection_);
  };
  return Open(tmpl, pool, connect, [&] {
    return kroHttpCreateRequestWithURL(connection_, method, url, content_length);
  });
}

int32_t HttpTrans::Init(const HttpTemplate& tmpl, int32_t method, const char* scheme,
                        const char* host, uint16_t port, const char* path,
                        uint64_t content_length) {
  return Init(tmpl, nullptr, method, scheme, host, port, path, content_length);
}

int32_t HttpTrans::Init(const HttpTemplate& tmpl, HttpConnectionPool* pool, int32_t method,
                        const char* scheme, const char* host, uint16_t port, const char* path,
                        uint64_t content_length) {
  const auto connect = [&] {
    if (pool != nullptr) return pool->GetConnection(tmpl, scheme, host, port, &connection_);
    return Keep(kroHttpCreateConnection(tmpl.GetId(), host, scheme, port, kKeepAlive),
                &connection_);
  };
  return Open(tmpl, pool, connect,
              [&] { return kroHttpCreateRequest(connection_, method, path, content_length); });
}

void HttpTrans::Destroy() {
  exchange_.Close();
  if (connection_ != 0 && pool_ != nullptr) pool_->ReleaseConnection(connection_);
  connection_ = 0;
  pool_ = nullptr;
}

int32_t HttpTrans::SetRequestHeader(const char* name, const char* value) {
  return kroHttpAddRequestHeader(exchange_.id(), name, value, KRO_HTTP_HEADER_OVERWRITE);
}

int32_t HttpTrans::AddRequestHeader(const char* name, const char* value) {
  return kroHttpAddRequestHeader(exchange_.id(), name, value, KRO_HTTP_HEADER_ADD);
}

int32_t HttpTrans::SetRequestContentType(const char* type) {
  KRO_YN_ASSERT(IsInit());
  return SetRequestHeader("Content-Type", type);
}

int32_t HttpTrans::SetRequestContentLength(uint64_t length) {
  KRO_YN_ASSERT(IsInit());
  return Report(kroHttpSetRequestContentLength(exchange_.id(), length));
}

int32_t HttpTrans::SetTimeout(const TimeoutParam& timeouts) {
  for (const auto& [set, timeout] : {std::pair(&kroHttpSetConnectTimeOut, timeouts.connect),
                                     std::pair(&kroHttpSetSendTimeOut, timeouts.send),
                                     std::pair(&kroHttpSetRecvTimeOut, timeouts.receive)}) {
    if (const int32_t result = timeout != 0 ? set(exchange_.id(), timeout) : 0; result < 0)
      return result;
  }
  return 0;
}

// Makes a call that the handle can cancel. The HTTP library remembers an abort that comes before
// the call has begun, so none is lost.
int32_t HttpTrans::Call(Handle* handle, auto call) {
  KRO_YN_ASSERT(IsInit());
  return Report(CallCancelable(
      handle, [this] { kroHttpAbortRequest(exchange_.id()); }, call));
}

int32_t HttpTrans::SendRequest(Handle* handle, const void* data, uint32_t size) {
  // The rest of a body that the server has refused counts as sent.
  return std::min(Call(handle, [&] { return exchange_.Send(data, size); }), 0);
}

int32_t HttpTrans::GetResponseStatusCode(Handle* handle, int32_t* status) {
  return Call(handle, [&] { return exchange_.GetStatus(status); });
}

int32_t HttpTrans::GetResponseContentLength(Handle* handle, bool* known, uint64_t* length) {
  int32_t type;
  const int32_t result =
      Call(handle, [&] { return kroHttpGetResponseContentLength(exchange_.id(), &type, length); });
  if (result == 0) *known = type == KRO_HTTP_CONTENTLEN_EXIST;
  return result;
}

int32_t HttpTrans::RecvResponse(Handle* handle, void* buffer, uint32_t size, uint32_t* received) {
  uint32_t total = 0;
  int32_t result;
  if (buffer != nullptr && size > 0) {
    result = Call(handle, [&] { return exchange_.Read(buffer, size); });
    total = std::max(result, 0);
  } else if (const Buffer scratch = AllocateBuffer(allocator_, kDrainSize)) {
    const auto drop = [&](std::string_view piece) {
      total += piece.size();
      return 0;
    };
    result = Call(handle, [&] {
      return exchange_.ReadBody({scratch.get(), kDrainSize}, {UINT64_MAX, 0}, drop);
    });
  } else {
    result = Report(allocator_->no_memory_error);
  }
  if (received != nullptr) *received = total;
  return std::min(result, 0);
}

int32_t HttpTrans::Read(Handle* handle, void* buffer, uint32_t size, uint32_t* read) {
  return RecvResponse(handle, buffer, size, read);
}

int32_t HttpTrans::Write(Handle* handle, const void* data, uint32_t size, uint32_t* written) {
  const int32_t result = SendRequest(handle, data, size);
  if (result == 0 && written != nullptr) *written = size;
  return result;
}

int32_t HttpTrans::Report(int32_t result) {
  if (result < 0 && pool_ != nullptr) pool_->SetConnectionError(connection_, result);
  return result;
}

}  // namespace kro::yn
