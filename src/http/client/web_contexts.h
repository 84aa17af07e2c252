// What a service sets up before its first request: a pool of the socket layer, an SSL context and
// an HTTP context on both.
#pragma once

#include <cstdint>

namespace http {

class WebContexts {
 public:
  // In bytes.
  struct Sizes {
    int32_t net_pool;
    int32_t ssl;  // 0 for a service that makes no HTTPS requests
    int32_t http;
  };

  WebContexts() = default;
  ~WebContexts() { Close(); }
  WebContexts(const WebContexts&) = delete;
  WebContexts& operator=(const WebContexts&) = delete;

  // Closes what is open first. 0, or the code of the step that failed; then what came before that
  // step stays until Close, so the ids tell which it was.
  int32_t Open(const char* pool_name, const Sizes& sizes);
  // Deletes all that is left in the contexts.
  void Close();

  // Each is 0 when there is none.
  int32_t net_pool() const { return net_pool_; }
  int32_t ssl() const { return ssl_; }
  int32_t http() const { return http_; }

 private:
  int32_t net_pool_ = 0;
  int32_t ssl_ = 0;
  int32_t http_ = 0;
};

}  // namespace http
