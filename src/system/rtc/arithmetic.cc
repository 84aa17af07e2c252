#include <algorithm>

#include "system/rtc/calendar.h"
#include "system/rtc/ticks.h"

namespace {

int32_t Add(KroRtcTick* to, const KroRtcTick* from, int64_t amount, KroRtcTick unit) {
  if (to == nullptr || from == nullptr) return KRO_RTC_ERROR_NULL;
  *to = rtc::Moved(*from, amount, unit);
  return 0;
}

// Goes to the same day and time of another month, or to the last day of that month if it is too
// short.
int32_t AddMonths(KroRtcTick* to, const KroRtcTick* from, int64_t months) {
  if (to == nullptr || from == nullptr) return KRO_RTC_ERROR_NULL;
  rtc::Date date = rtc::DateOfDay(static_cast<int64_t>(*from / rtc::kDay));
  const int64_t month = 12 * date.year + date.month - 1 + months;
  if (month < 12 * 1 || month >= 12 * 10'000) return KRO_RTC_ERROR_RANGE;
  date.year = month / 12;
  date.month = static_cast<int32_t>(month % 12) + 1;
  date.day = std::min(date.day, kroRtcGetDaysInMonth(static_cast<int32_t>(date.year), date.month));
  *to = static_cast<uint64_t>(rtc::DayOfDate(date)) * rtc::kDay + *from % rtc::kDay;
  return 0;
}

}  // namespace

int32_t kroRtcTickAddTicks(KroRtcTick* to, const KroRtcTick* from, int64_t ticks) {
  return Add(to, from, ticks, 1);
}

int32_t kroRtcTickAddMicroseconds(KroRtcTick* to, const KroRtcTick* from, int64_t microseconds) {
  return Add(to, from, microseconds, 1);
}

int32_t kroRtcTickAddSeconds(KroRtcTick* to, const KroRtcTick* from, int64_t seconds) {
  return Add(to, from, seconds, rtc::kSecond);
}

int32_t kroRtcTickAddMinutes(KroRtcTick* to, const KroRtcTick* from, int64_t minutes) {
  return Add(to, from, minutes, rtc::kMinute);
}

int32_t kroRtcTickAddHours(KroRtcTick* to, const KroRtcTick* from, int32_t hours) {
  return Add(to, from, hours, rtc::kHour);
}

int32_t kroRtcTickAddDays(KroRtcTick* to, const KroRtcTick* from, int32_t days) {
  return Add(to, from, days, rtc::kDay);
}

int32_t kroRtcTickAddWeeks(KroRtcTick* to, const KroRtcTick* from, int32_t weeks) {
  return Add(to, from, weeks, 7 * rtc::kDay);
}

int32_t kroRtcTickAddMonths(KroRtcTick* to, const KroRtcTick* from, int32_t months) {
  return AddMonths(to, from, months);
}

int32_t kroRtcTickAddYears(KroRtcTick* to, const KroRtcTick* from, int32_t years) {
  return AddMonths(to, from, int64_t{12} * years);
}

int32_t kroRtcCompareTick(const KroRtcTick* a, const KroRtcTick* b) {
  return *a < *b ? -1 : *a > *b;
}
