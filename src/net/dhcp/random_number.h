// The socket layer's random numbers, for delays and the like. They aren't secret: anybody who has
// seen some of them can predict the next ones. Transaction ids must not be predictable, and come
// from platform/random.h.
#pragma once

#include <cstdint>

#include "net/libnet/random.h"

namespace net::dhcp {

// The socket layer must be started, as it is wherever the client runs.
inline uint32_t RandomNumber() {
  uint32_t number = 0;
  kroNetGetRandom(&number);
  return number;
}

}  // namespace net::dhcp
