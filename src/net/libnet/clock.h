// The socket layer's clocks, in microseconds. Both follow platform::PassTime.
#pragma once

#include <cstdint>

// Since 1970. A null `time` is ignored.
void kroNetGetSystemTime(uint64_t* time);

namespace net {

// For time-outs, leases and ages: setting the time of day doesn't move it.
int64_t MonotonicTime();

}  // namespace net
