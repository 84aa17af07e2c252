// Finds out when a time zone has daylight saving. Only the files of this library use it.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

namespace rtc {

// Returns whether clocks in a time zone show daylight-saving time at the given moment. The moment
// is given in the zone's standard time, even in summer. `zone` is an index into time_zone_table.h.
bool isDuringDst(uint32_t zone, KroRtcTick standard_time);

}  // namespace rtc
