#include "system/rtc/daylight_saving.h"

#include <algorithm>

#include "system/rtc/calendar.h"
#include "system/rtc/ticks.h"
#include "system/rtc/time_zone_table.h"

namespace rtc {
namespace {

// All rules use full hours, so this file counts time in hours since 0001-01-01.

// Returns when a rule applies in the given year.
int64_t HourOf(const DateRule& rule, int64_t year) {
  if (rule.year != 0) year = rule.year;
  if (rule.day != 0) return 24 * DayOfDate({year, rule.month, rule.day}) + rule.hour;
  // The last Sunday of a month is a week before the first Sunday of the next month.
  const bool last = rule.ordinal == Ordinal::kLast;
  const int32_t month = last ? rule.month + 1 : rule.month;
  const int32_t weeks = last ? -1 : static_cast<int32_t>(rule.ordinal) - 1;
  const int32_t first = kroRtcGetDayOfWeek(static_cast<int32_t>(year), month, 1);
  const int32_t days_to_weekday = (static_cast<int32_t>(rule.weekday) - first + 7) % 7;
  return 24 * DayOfDate({year, month, 1 + days_to_weekday + 7 * weeks}) + rule.hour;
}

// Returns whether `hour`, in standard time, lies in a period. `start_shift` and `end_shift` are how
// many hours must be added to the period's start and end to get standard time: -1 if they are
// written in daylight-saving time.
bool isDuringDate(int64_t hour, const Period& period, int32_t start_shift, int32_t end_shift) {
  const Date date = DateOfDay(hour / 24);
  int64_t start_year = date.year;
  int64_t end_year = date.year;
  if (period.end.month < period.start.month) {  // over the new year
    if (date.month < period.start.month) {
      --start_year;
    } else {
      ++end_year;
    }
  }
  return hour >= HourOf(period.start, start_year) + start_shift &&
         hour < HourOf(period.end, end_year) + end_shift;
}

}  // namespace

bool isDuringDst(uint32_t zone, KroRtcTick standard_time) {
  const Period* daylight_saving = TimeZoneAt(zone).daylight_saving;
  const int64_t hour = static_cast<int64_t>(standard_time / kHour);
  if (daylight_saving == nullptr || !isDuringDate(hour, *daylight_saving, 0, -1)) return false;
  return std::ranges::none_of(Exclusions(), [&](const Exclusion& exclusion) {
    return exclusion.zone == zone && isDuringDate(hour, exclusion.period, -1, 0);
  });
}

}  // namespace rtc
