// Reads and sets the clocks, and sleeps. Clock ids are the coprocessor's (platform/clock.h), and
// the functions return the results that error.h describes.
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
// Stores the resolution of the clock, which is one nanosecond for all clocks. `resolution` may be
// null.
int32_t kroKernelClockGetres(int32_t clock_id, KroKernelTimespec* resolution);
int32_t kroKernelGettimeofday(KroKernelTimeval* time);
int32_t kroKernelGettimezone(KroKernelTimezone* zone);
// Sets the time of day, the time zone, or both. Either pointer may be null; what it stands for
// isn't changed in that case.
int32_t kroKernelSettimeofday(const KroKernelTimeval* time, const KroKernelTimezone* zone);

// Always sleeps to the end and returns 0: signals don't end the sleep.
uint32_t kroKernelSleep(uint32_t seconds);
// Always sleeps to the end: signals don't end the sleep.
int32_t kroKernelUsleep(uint32_t microseconds);
// Always sleeps to the end: signals don't end the sleep. `*left`, the time that is left to sleep,
// is therefore always 0. `left` may be null.
int32_t kroKernelNanosleep(const KroKernelTimespec* time, KroKernelTimespec* left);
