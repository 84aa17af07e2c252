// The socket layer's next random number, for delays and the like: whoever has seen some of them can
// tell the next. The layer is started wherever the client runs.
#pragma once

#include <cstdint>

#include "net/libnet/random.h"

namespace net::dhcp {

inline uint32_t RandomNumber() {
  uint32_t number = 0;
  kroNetGetRandom(&number);
  return number;
}

}  // namespace net::dhcp
