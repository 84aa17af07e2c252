// Keeps the kernel's time zone, which rtc.h uses for local time, in line with the settings TimeZone
// and DaylightSaving. The settings don't change while the process runs, but daylight saving begins
// and ends. A thread therefore checks twice a second whether it is in force.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

// Sets the time zone and starts the thread that keeps it up to date. Only the thread that starts
// the process's services calls this.
int32_t kroRtcUtilInitialize();
// Ends that thread and waits until it has ended.
int32_t kroRtcUtilTerminate();

// Sets the kernel's time zone if daylight saving has begun or ended since the last call, and always
// in the first call. This is what the thread does twice a second. Returns 0, -1 if the clock can't
// be read, or the code of a setting that can't be read.
int32_t kroRtcUtilUpdateConf();

// Sets the kernel's time zone to `zone_offset` minutes east of UTC without daylight saving, and
// then calls kroRtcUtilUpdateConf. The first two arguments aren't used.
int32_t kroRtcUtilSetConf(int32_t, int32_t, int32_t zone_offset);

// Sets the clock. `local` is the time that a clock on the wall shows in the console's time zone, so
// it includes daylight saving.
int32_t kroRtcUtilSetCurrentClockLocalTime(const KroRtcDateTime* local);

// Returns the offset of a time zone in minutes east of UTC, without daylight saving. `zone` is a
// value of the setting TimeZone. Returns 0 if there is no such zone.
int32_t kroRtcUtilGetTimeZoneOffsetTime(uint32_t zone);
// Returns 1 if the time zone has daylight saving in summer, otherwise 0. `zone` is a value of the
// setting TimeZone.
int32_t kroRtcUtilGetDst(uint32_t zone);
// Returns how many time zones there are.
int32_t rtcUtilGetCountTimeZoneDstInfo();
// Returns how many periods there are in which a time zone suspends its daylight saving.
int32_t rtcUtilGetCountDstExclusiveInfo();
