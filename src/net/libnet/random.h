// The socket layer's random numbers, seeded at its start. Results: net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/guard.h"

// Stores the next random number in `number`. It isn't secret: anybody who has seen some of the
// numbers can predict the next ones. For numbers that nobody may guess, use platform/random.h.
int32_t kroNetGetRandom(uint32_t* number);

namespace net {

// Restarts the sequence of numbers from `seed`.
void libnet_random_initialize(uint32_t seed) REQUIRES(library_lock);
// Returns the number that kroNetGetRandom would store, for callers that hold the library lock.
uint32_t libnet_get_random() REQUIRES(library_lock);

}  // namespace net
