#include "http/client/web_contexts.h"

#include <utility>

#include "http/client/http.h"
#include "net/libnet/pool.h"
#include "ssl/ssl.h"

namespace http {

int32_t WebContexts::Open(const char* pool_name, const Sizes& sizes) {
  Close();
  int32_t result = kroNetPoolCreate(pool_name, sizes.net_pool, 0);
  if (result < 0) return result;
  net_pool_ = result;
  if ((result = kroSslInit(sizes.ssl)) < 0) return result;
  ssl_ = result;
  if ((result = kroHttpInit(net_pool_, ssl_, sizes.http)) < 0) return result;
  http_ = result;
  return 0;
}

void WebContexts::Close() {
  if (http_ != 0) kroHttpTerm(std::exchange(http_, 0));
  if (ssl_ != 0) kroSslTerm(std::exchange(ssl_, 0));
  // A request that ran on another thread may still be using the pool.
  if (net_pool_ != 0) net::AbandonPool(std::exchange(net_pool_, 0));
}

}  // namespace http
