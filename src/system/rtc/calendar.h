// Turns days into dates and back. Only the files of this library use it; others use rtc.h.
#pragma once

#include <cstdint>

namespace rtc {

// A date without the time of day. KroRtcDateTime can't represent every day that a tick can reach,
// because it has only 16 bits for the year.
struct Date {
  int64_t year;
  int32_t month;
  int32_t day;
};

// Returns the date that is `days` days after 0001-01-01.
Date DateOfDay(int64_t days);

// Returns how many days after 0001-01-01 a date is. A day that the month doesn't have belongs to
// the next month: 30 February is 1 or 2 March.
int64_t DayOfDate(const Date& date);

}  // namespace rtc
