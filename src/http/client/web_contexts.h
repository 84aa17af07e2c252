// What a service sets up before its first request: a pool of the socket layer, an SSL context, and
// an HTTP context that uses both.
#pragma once

#include <cstdint>

namespace http {

class WebContexts {
 public:
  // How much memory the pool and the contexts get, in bytes.
  struct Sizes {
    int32_t net_pool;
    int32_t ssl;  // needed for http addresses too, because servers may redirect to https
    int32_t http;
  };

  WebContexts() = default;
  ~WebContexts() { Close(); }
  WebContexts(const WebContexts&) = delete;
  WebContexts& operator=(const WebContexts&) = delete;

  // Creates the pool and the contexts; those of an earlier call are closed first. If a step fails,
  // its result is returned, and what the earlier steps have created stays until Close. The ids
  // below therefore show which step has failed.
  int32_t Open(const char* pool_name, const Sizes& sizes);

  // Ends the contexts, with all requests that are left in them, and the pool.
  void Close();

  // The pool's id, or 0 if there is none.
  int32_t net_pool() const { return net_pool_; }
  // The SSL context's number, or 0 if there is none.
  int32_t ssl() const { return ssl_; }
  // The HTTP context's number, or 0 if there is none.
  int32_t http() const { return http_; }

 private:
  int32_t net_pool_ = 0;
  int32_t ssl_ = 0;
  int32_t http_ = 0;
};

}  // namespace http
