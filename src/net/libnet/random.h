// The socket layer's random numbers, seeded at its start. Results: net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/guard.h"

int32_t kroNetGetRandom(uint32_t* number);

namespace net {

void libnet_random_initialize(uint32_t seed) REQUIRES(library_lock);
uint32_t libnet_get_random() REQUIRES(library_lock);

}  // namespace net
