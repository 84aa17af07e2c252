// One request of the updater with all that it takes, from the socket layer's pool up. Between
// checks the updater holds nothing of the network.
#pragma once

#include <cstdint>

#include "http/client/exchange.h"
#include "http/client/web_contexts.h"

namespace kro::Updater::Checker {

class Download {
 public:
  // Makes the template for the request, whose exchange may take five minutes: above the time-outs
  // for connecting, sending and receiving together. 0, or the code of the library that failed.
  int32_t Initialize(const char* pool_name, const http::WebContexts::Sizes& sizes,
                     const char* user_agent);

  int32_t template_id() const { return template_; }
  http::Exchange& exchange() { return exchange_; }

 private:
  http::WebContexts contexts_;  // its end is that of all in it
  int32_t template_ = 0;
  http::Exchange exchange_;
};

}  // namespace kro::Updater::Checker
