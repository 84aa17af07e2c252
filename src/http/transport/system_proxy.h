// The proxy of the console's network settings.
#pragma once

#include <cstdint>

namespace http {

struct SystemProxy {
  bool enabled = false;
  uint16_t port = 0;
  char host[256] = {};  // the host alone, also where the user has entered a URL
};

// Asks network control. While that has no connection, there is no proxy; its failure is returned
// only if there is one that it then can't name.
int32_t _kroHttpGetProxyInfoFromSystem(SystemProxy& proxy);

}  // namespace http
