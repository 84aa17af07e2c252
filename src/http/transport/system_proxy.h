// The proxy of the console's network settings.
#pragma once

#include <cstdint>

namespace http {

struct SystemProxy {
  bool enabled = false;
  uint16_t port = 0;
  char host[256] = {};  // the host alone, also where the user has entered a URL
};

// Asks network control, whose failures it returns.
int32_t _kroHttpGetProxyInfoFromSystem(SystemProxy& proxy);

}  // namespace http
