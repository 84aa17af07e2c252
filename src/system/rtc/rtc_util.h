// Keeps the kernel's time zone in line with the settings, daylight saving included, from a thread
// of its own that looks twice a second.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

// Starts the thread; ends it. By the thread that starts and stops the process's services.
int32_t kroRtcUtilInitialize();
int32_t kroRtcUtilTerminate();

// One look: what the thread does.
int32_t kroRtcUtilUpdateConf();

int32_t kroRtcUtilSetConf(int32_t, int32_t, int32_t zone_offset);
// Sets the clock to a local time, as people read it off a clock.
int32_t kroRtcUtilSetCurrentClockLocalTime(const KroRtcDateTime* local);

// A zone's offset in minutes east of UTC, and whether it has daylight saving. 0 for an unknown one.
int32_t kroRtcUtilGetTimeZoneOffsetTime(uint32_t zone);
int32_t kroRtcUtilGetDst(uint32_t zone);
int32_t rtcUtilGetCountTimeZoneDstInfo();
int32_t rtcUtilGetCountDstExclusiveInfo();
