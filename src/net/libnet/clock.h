// The socket layer's clocks, in microseconds. Tests can move them (platform::PassTime).
#pragma once

#include <cstdint>

// Stores the time of day in `time`, as microseconds since 1970. Does nothing if `time` is null.
void kroNetGetSystemTime(uint64_t* time);

namespace net {

// Returns the time of the clock for time-outs, leases and ages, which isn't affected when the time
// of day is set.
int64_t MonotonicTime();

}  // namespace net
