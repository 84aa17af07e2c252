// When the console's time zones have daylight saving, for this library's own files.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

namespace rtc {

// Whether the zone's daylight saving is in force at a moment, which is given in the zone's standard
// time, summer or not.
bool isDuringDst(uint32_t zone, KroRtcTick standard_time);

}  // namespace rtc
