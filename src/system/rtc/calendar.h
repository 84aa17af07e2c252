// Days and dates, for this library's own files.
#pragma once

#include <cstdint>

namespace rtc {

// The year is whole; KroRtcDateTime keeps 16 bits of it.
struct Date {
  int64_t year;
  int32_t month;
  int32_t day;
};

// The date that lies `days` days after 0001-01-01.
Date DateOfDay(int64_t days);

// The inverse. A day beyond its month counts on into the next.
int64_t DayOfDate(const Date& date);

}  // namespace rtc
