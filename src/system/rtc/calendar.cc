#include "system/rtc/calendar.h"

#include "system/rtc/ticks.h"

namespace {

// The lengths of the months in common and in leap years.
constexpr uint8_t g_iMonthTbl[2][12] = {{31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31},
                                        {31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31}};

}  // namespace

namespace rtc {

// DateOfDay and DayOfDate count years from 1 March to the end of February, beginning with 1 March
// of the year 0. The leap day is therefore the last day of its year, and doesn't move any other
// day. The month with the number `month`, counted from March, begins (153 * month + 2) / 5 days
// after 1 March.

// How many days lie between 1 March of the year 0 and 0001-01-01.
constexpr int64_t kDaysFromMarch = 306;
constexpr int64_t kDaysIn400Years = 146'097;

Date DateOfDay(int64_t days) {
  days += kDaysFromMarch;
  const int64_t cycle = days / kDaysIn400Years;
  const int64_t day = days % kDaysIn400Years;
  // If the leap days before `day` are subtracted, each year of the cycle has 365 days.
  const int64_t year = (day - day / 1460 + day / 36'524 - day / 146'096) / 365;
  const int64_t day_of_year = day - (365 * year + year / 4 - year / 100);
  const int64_t month = (5 * day_of_year + 2) / 153;
  const bool next_year = month >= 10;
  return {400 * cycle + year + next_year, static_cast<int32_t>(next_year ? month - 9 : month + 3),
          static_cast<int32_t>(day_of_year - (153 * month + 2) / 5 + 1)};
}

int64_t DayOfDate(const Date& date) {
  const int64_t year = date.month > 2 ? date.year : date.year - 1;
  const int64_t month = date.month > 2 ? date.month - 3 : date.month + 9;
  return 365 * year + year / 4 - year / 100 + year / 400 + (153 * month + 2) / 5 + date.day - 1 -
         kDaysFromMarch;
}

}  // namespace rtc

int32_t kroRtcIsLeapYear(int32_t year) {
  if (year < 1) return KRO_RTC_ERROR_ARGUMENT;
  return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
}

int32_t kroRtcGetDaysInMonth(int32_t year, int32_t month) {
  if (year < 1 || month < 1 || month > 12) return KRO_RTC_ERROR_ARGUMENT;
  return g_iMonthTbl[kroRtcIsLeapYear(year)][month - 1];
}

int32_t kroRtcGetDayOfWeek(int32_t year, int32_t month, int32_t day) {
  const int64_t weekday = (rtc::DayOfDate({year, month, day}) + 1) % 7;  // 0001-01-01 is a Monday
  return static_cast<int32_t>(weekday < 0 ? weekday + 7 : weekday);
}

int32_t kroRtcCheckValid(const KroRtcDateTime* date) {
  if (date == nullptr) return KRO_RTC_ERROR_NULL;
  if (date->year < 1 || date->year > 9999) return KRO_RTC_ERROR_YEAR;
  if (date->month < 1 || date->month > 12) return KRO_RTC_ERROR_MONTH;
  if (date->day < 1 || date->day > kroRtcGetDaysInMonth(date->year, date->month)) {
    return KRO_RTC_ERROR_DAY;
  }
  if (date->hour > 23) return KRO_RTC_ERROR_HOUR;
  if (date->minute > 59) return KRO_RTC_ERROR_MINUTE;
  if (date->second > 59) return KRO_RTC_ERROR_SECOND;
  if (date->microsecond > 999'999) return KRO_RTC_ERROR_MICROSECOND;
  return 0;
}

int32_t kroRtcGetTick(const KroRtcDateTime* date, KroRtcTick* tick) {
  if (date == nullptr || tick == nullptr) return KRO_RTC_ERROR_NULL;
  if (date->year < 1 || date->year > 9999) return KRO_RTC_ERROR_RANGE;
  if (date->month < 1 || date->month > 12) return KRO_RTC_ERROR_MONTH;
  const int64_t day = rtc::DayOfDate({date->year, date->month, date->day});
  if (day < 0) return KRO_RTC_ERROR_RANGE;  // day 0 of the first month
  *tick = static_cast<uint64_t>(day) * rtc::kDay + date->hour * rtc::kHour +
          date->minute * rtc::kMinute + date->second * rtc::kSecond + date->microsecond;
  return 0;
}

int32_t kroRtcSetTick(KroRtcDateTime* date, const KroRtcTick* tick) {
  if (date == nullptr || tick == nullptr) return KRO_RTC_ERROR_NULL;
  const rtc::Date day = rtc::DateOfDay(static_cast<int64_t>(*tick / rtc::kDay));
  const KroRtcTick time = *tick % rtc::kDay;
  *date = {.year = static_cast<uint16_t>(day.year),
           .month = static_cast<uint16_t>(day.month),
           .day = static_cast<uint16_t>(day.day),
           .hour = static_cast<uint16_t>(time / rtc::kHour),
           .minute = static_cast<uint16_t>(time / rtc::kMinute % 60),
           .second = static_cast<uint16_t>(time / rtc::kSecond % 60),
           .microsecond = static_cast<uint32_t>(time % rtc::kSecond)};
  return 0;
}
