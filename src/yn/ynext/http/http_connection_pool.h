// A bounded number of connections that are kept alive, each lent to one transaction at a time. Safe
// from any thread between Init and Destroy.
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

  int32_t Init(int32_t connNumMax);
  // Deletes the connections, lent ones too.
  void Destroy();
  bool IsInit() const;

  // An idle one to the same server on the same template, else a new one, for which the oldest idle
  // one makes room. KRO_YN_EXT_ERROR_POOL_FULL when all are lent.
  int32_t GetConnection(const HttpTemplate& tmpl, const char* scheme, const char* host,
                        uint16_t port, int32_t* connection);
  int32_t GetConnection(const HttpTemplate& tmpl, const char* url, int32_t* connection);

  // KRO_YN_EXT_ERROR_NOT_IN_POOL. An error is only noted: the connection is lent again.
  int32_t ReleaseConnection(int32_t connection);
  int32_t SetConnectionError(int32_t connection, int32_t error);

  // Deletes the idle ones now, and the lent ones when they come back.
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
