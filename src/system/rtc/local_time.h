// Local time, for this library's own files.
#pragma once

#include <cstdint>

namespace rtc {

// The minutes to add to UTC: the kernel's time zone with its daylight saving.
int32_t GetLocalOffset(int32_t* minutes);

}  // namespace rtc
