#include "yn/ynext/http/http_connection_pool.h"

#include <algorithm>
#include <cstring>

#include "yn/ynext/http/http_uri.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

int32_t HttpConnectionPool::Init(int32_t connNumMax) {
  KRO_YN_ASSERT(connNumMax > 0);
  base::Lock hold(mutex_);
  if (maximum_ > 0) return KRO_YN_EXT_ERROR_ALREADY_INITIALIZED;
  maximum_ = connNumMax;
  return 0;
}

void HttpConnectionPool::Destroy() {
  base::Lock hold(mutex_);
  while (!connections_.empty()) Delete(connections_.begin());
  maximum_ = 0;
}

bool HttpConnectionPool::IsInit() const {
  base::Lock hold(mutex_);
  return maximum_ > 0;
}

int32_t HttpConnectionPool::GetConnection(const HttpTemplate& tmpl, const char* scheme,
                                          const char* host, uint16_t port, int32_t* connection) {
  base::Lock hold(mutex_);
  for (HttpConnection& kept : connections_) {
    if (!kept.lent && kept.template_id == tmpl.GetId() && kept.port == port &&
        strcmp(kept.scheme.get(), scheme) == 0 && strcmp(kept.host.get(), host) == 0) {
      kept.lent = true;
      *connection = kept.id;
      return 0;
    }
  }
  if (connections_.size() >= maximum_) {
    const Position idle = std::ranges::find(connections_, false, &HttpConnection::lent);
    if (idle == connections_.end()) return KRO_YN_EXT_ERROR_POOL_FULL;
    Delete(idle);
  }
  return Add(tmpl.GetId(), scheme, host, port, connection);
}

int32_t HttpConnectionPool::GetConnection(const HttpTemplate& tmpl, const char* url,
                                          int32_t* connection) {
  HttpUri uri(allocator_);
  const int32_t result = HttpUri::Parse(&uri, url);
  return result < 0 ? result : GetConnection(tmpl, uri.scheme, uri.hostname, uri.port, connection);
}

int32_t HttpConnectionPool::ReleaseConnection(int32_t connection) {
  base::Lock hold(mutex_);
  const Position position = std::ranges::find(connections_, connection, &HttpConnection::id);
  if (position == connections_.end()) return KRO_YN_EXT_ERROR_NOT_IN_POOL;
  position->lent = false;
  if (position->invalid) Delete(position);
  return 0;
}

int32_t HttpConnectionPool::SetConnectionError(int32_t connection, int32_t error) {
  base::Lock hold(mutex_);
  const Position position = std::ranges::find(connections_, connection, &HttpConnection::id);
  if (position == connections_.end()) return KRO_YN_EXT_ERROR_NOT_IN_POOL;
  position->last_error = error;
  return 0;
}

void HttpConnectionPool::InvalidateAll() {
  base::Lock hold(mutex_);
  for (Position position = connections_.begin(); position != connections_.end();) {
    position->invalid = true;
    position = position->lent ? std::next(position) : Delete(position);
  }
}

int32_t HttpConnectionPool::Add(int32_t template_id, const char* scheme, const char* host,
                                uint16_t port, int32_t* connection) {
  const auto copy = [&](const char* text) {
    return Buffer(_kroYnAllocatorStrdupImpl(allocator_, text), {allocator_});
  };
  HttpConnection* added = connections_.push_back({template_id, copy(scheme), copy(host), port});
  if (added == nullptr) return KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
  const int32_t id = added->scheme != nullptr && added->host != nullptr
                         ? kroHttpCreateConnection(template_id, host, scheme, port, 1)
                         : allocator_->no_memory_error;
  if (id < 0) {
    connections_.erase(std::prev(connections_.end()));
    return id;
  }
  *connection = added->id = id;
  return 0;
}

HttpConnectionPool::Position HttpConnectionPool::Delete(Position position) {
  kroHttpDeleteConnection(position->id);
  return connections_.erase(position);
}

}  // namespace kro::yn
