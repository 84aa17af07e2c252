// A limited number of HTTP connections that are kept alive and reused. Each serves one request at a
// time. All calls are safe from any thread between Init and Destroy. Nothing in this process
// creates a pool: each request has a connection of its own.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "yn/ynext/http/http_template.h"
#include "yn/ynext/memory/list.h"

namespace kro::yn {

class HttpConnectionPool : public Object {
 public:
  explicit HttpConnectionPool(const KroYnAllocatorEx* allocator)
      : allocator_(allocator), connections_(allocator) {}
  ~HttpConnectionPool() override { Destroy(); }

  // Sets how many connections the pool may have.
  int32_t Init(int32_t connNumMax);
  // Deletes all connections, including those that requests still use.
  void Destroy();
  bool IsInit() const;

  // Lends the caller a connection to this server. It is an idle one that was made for this server
  // and this template, or else a new one. If the pool is full, the oldest idle connection is
  // deleted to make room. If none is idle, the result is KRO_YN_EXT_ERROR_POOL_FULL.
  int32_t GetConnection(const HttpTemplate& tmpl, const char* scheme, const char* host,
                        uint16_t port, int32_t* connection);
  // Lends the caller a connection to the server in `url`, as the other GetConnection does.
  int32_t GetConnection(const HttpTemplate& tmpl, const char* url, int32_t* connection);

  // Takes back a connection that GetConnection gave. Returns KRO_YN_EXT_ERROR_NOT_IN_POOL if it
  // doesn't belong to this pool.
  int32_t ReleaseConnection(int32_t connection);
  // Stores the last error of a connection. Nothing reads it yet: the connection is reused all the
  // same. Returns KRO_YN_EXT_ERROR_NOT_IN_POOL if the pool doesn't have the connection.
  int32_t SetConnectionError(int32_t connection, int32_t error);

  // Deletes the idle connections now, and each of the others when it is released.
  void InvalidateAll();

 private:
  struct HttpConnection {
    int32_t template_id;
    Buffer scheme;
    Buffer host;
    uint16_t port;
    int32_t id = 0;
    bool lent = true;
    bool invalid = false;
    int32_t last_error = 0;
  };
  using Position = List<HttpConnection>::iterator;

  int32_t Add(int32_t template_id, const char* scheme, const char* host, uint16_t port,
              int32_t* connection) REQUIRES(mutex_);
  Position Delete(Position position) REQUIRES(mutex_);

  const KroYnAllocatorEx* const allocator_;
  mutable base::Mutex mutex_;
  size_t maximum_ GUARDED_BY(mutex_) = 0;
  List<HttpConnection> connections_ GUARDED_BY(mutex_);  // the oldest first
};

}  // namespace kro::yn
