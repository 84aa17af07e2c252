// Clocks, sleeping and the time of day. Clock ids are the coprocessor's (platform/clock.h).
// Results: error.h.
#pragma once

#include <cstdint>

#include "platform/clock.h"

using KroKernelTimespec = platform::Timespec;
using KroKernelTimezone = platform::TimeZone;

struct KroKernelTimeval {
  int64_t seconds;
  int32_t microseconds;
};

int32_t kroKernelClockGettime(int32_t clock_id, KroKernelTimespec* time);
int32_t kroKernelClockGetres(int32_t clock_id, KroKernelTimespec* resolution);
int32_t kroKernelGettimeofday(KroKernelTimeval* time);
int32_t kroKernelGettimezone(KroKernelTimezone* zone);
// Sets the time of day, the time zone, or both; a null one is left as it is.
int32_t kroKernelSettimeofday(const KroKernelTimeval* time, const KroKernelTimezone* zone);

// No signal ends a sleep, so nothing is ever left of it.
uint32_t kroKernelSleep(uint32_t seconds);
int32_t kroKernelUsleep(uint32_t microseconds);
int32_t kroKernelNanosleep(const KroKernelTimespec* time, KroKernelTimespec* left);
