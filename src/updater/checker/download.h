// One HTTP request of the updater together with the pool and the contexts that it needs. They are
// made for each request, so between its checks the updater uses no memory for the network.
#pragma once

#include <cstdint>

#include "http/client/exchange.h"
#include "http/client/web_contexts.h"

namespace kro::Updater::Checker {

class Download {
 public:
  // Makes the contexts and the template of the request. The whole request may take five minutes,
  // which is more than the sum of the time-outs for connecting, sending and receiving. Returns 0,
  // or the code of the library that has failed.
  int32_t Initialize(const char* pool_name, const http::WebContexts::Sizes& sizes,
                     const char* user_agent);

  int32_t template_id() const { return template_; }
  http::Exchange& exchange() { return exchange_; }

 private:
  http::WebContexts contexts_;  // its destructor also ends the template
  int32_t template_ = 0;
  http::Exchange exchange_;
};

}  // namespace kro::Updater::Checker
