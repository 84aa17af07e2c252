// The proxy of the console's network settings.
#pragma once

#include <cstdint>

namespace http {

struct SystemProxy {
  bool enabled = false;
  uint16_t port = 0;
  char host[256] = {};  // only the host, even if the user has entered a URL
};

// Asks network control for the proxy. Without a connection to a network there is none. Fails only
// if the settings say that there is a proxy, but network control can't give its host and port.
int32_t _kroHttpGetProxyInfoFromSystem(SystemProxy& proxy);

}  // namespace http
