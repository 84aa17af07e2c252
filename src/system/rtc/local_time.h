// The difference between UTC and local time. Only the files of this library use it.
#pragma once

#include <cstdint>

namespace rtc {

// Stores how many minutes must be added to UTC to get local time, daylight saving included. Returns
// 0 or a result code of the kernel layer.
int32_t GetLocalOffset(int32_t* minutes);

}  // namespace rtc
