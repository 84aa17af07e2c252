// What a worker's exchanges run on: memory pools, contexts, and the template of the manager's
// requests.
#pragma once

#include <cstdint>

#include "http/client/web_contexts.h"

namespace KroYnManager {

class Network {
 public:
  // Opens all of it. If that fails, nothing is left open, and the failure is logged under the names
  // `tag` and `function`.
  int32_t Open(int32_t ssl_pool_size, const char* tag, const char* function);
  void Close() { contexts_.Close(); }

  int32_t http_context() const { return contexts_.http(); }
  int32_t http_template() const { return template_; }

 private:
  http::WebContexts contexts_;
  int32_t template_ = 0;  // deleted with its context
};

}  // namespace KroYnManager
