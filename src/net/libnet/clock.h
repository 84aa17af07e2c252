// The socket layer's clocks, in microseconds. Tests can move them (platform::PassTime).
#pragma once

#include <cstdint>

// Gives the time of day as microseconds since 1970. A null `time` is ignored.
void kroNetGetSystemTime(uint64_t* time);

namespace net {

// Returns the time of the clock for time-outs, leases and ages, which isn't affected when the time
// of day is set.
int64_t MonotonicTime();

}  // namespace net
