// The clock and the calendar: reads the time, and converts, formats and parses dates.
//
// A moment is given as a KroRtcTick. That is the number of microseconds ("ticks") since 0001-01-01
// 00:00:00, by today's calendar. It is in UTC, unless a function says that it takes local time.
// Offsets between time zones are in minutes; zones east of UTC have positive ones.
//
// The functions kroRtcTickAdd... store in `*to` a tick that is later than `*from` by the given
// amount, or earlier if the amount is negative. `to` and `from` may be the same variable.
//
// The functions may be called from any thread. They return 0 or one of the codes below, unless
// their comments say something else.
#pragma once

#include <cstdint>

#include "base/result.h"

using KroRtcTick = uint64_t;

struct KroRtcDateTime {
  uint16_t year;   // 1 to 9999
  uint16_t month;  // 1 to 12
  uint16_t day;    // 1 to 31
  uint16_t hour;
  uint16_t minute;
  uint16_t second;
  uint32_t microsecond;
};

constexpr int32_t KRO_RTC_ERROR_NULL = base::ErrorCode(0x80b50002);
constexpr int32_t KRO_RTC_ERROR_RANGE = base::ErrorCode(0x80b50003);
constexpr int32_t KRO_RTC_ERROR_ARGUMENT = base::ErrorCode(0x80b50004);
constexpr int32_t KRO_RTC_ERROR_TEXT = base::ErrorCode(0x80b50007);
constexpr int32_t KRO_RTC_ERROR_YEAR = base::ErrorCode(0x80b50008);
constexpr int32_t KRO_RTC_ERROR_MONTH = base::ErrorCode(0x80b50009);
constexpr int32_t KRO_RTC_ERROR_DAY = base::ErrorCode(0x80b5000a);
constexpr int32_t KRO_RTC_ERROR_HOUR = base::ErrorCode(0x80b5000b);
constexpr int32_t KRO_RTC_ERROR_MINUTE = base::ErrorCode(0x80b5000c);
constexpr int32_t KRO_RTC_ERROR_SECOND = base::ErrorCode(0x80b5000d);
constexpr int32_t KRO_RTC_ERROR_MICROSECOND = base::ErrorCode(0x80b5000e);

// The clock.

// Does nothing and returns 0.
int32_t kroRtcInit();
// Does nothing and returns 0.
int32_t kroRtcEnd();
// Returns how many ticks a second has.
uint32_t kroRtcGetTickResolution();
int32_t kroRtcGetCurrentTick(KroRtcTick* tick);
int32_t kroRtcSetCurrentTick(const KroRtcTick* tick);
// Stores the date and time in the time zone that is `offset` minutes east of UTC.
int32_t kroRtcGetCurrentClock(KroRtcDateTime* date, int32_t offset);
int32_t kroRtcGetCurrentClockLocalTime(KroRtcDateTime* date);
// Stores the time of the online service. It doesn't depend on how the user has set the clock: it is
// the time of the battery-backed clock, corrected by the setting NetworkTimeOffset.
int32_t kroRtcGetCurrentNetworkTick(KroRtcTick* tick);
// Reads the setting NetworkTimeOffset. Returns 6 and stores 0 if there is no such setting.
int32_t kroRtcGetRegDateNetworkOffset(int64_t* seconds);

// The kernel's time zone, which all functions here use for local time. rtc_util.h keeps it in line
// with the settings.

// Does what sys_time_set_timezone does. The first two arguments aren't used.
int32_t kroRtcSetConf(int32_t, int32_t, int32_t zone_offset, int32_t daylight_saving_offset);
int32_t sys_time_get_timezone(int32_t* zone_offset, int32_t* daylight_saving_offset);
int32_t sys_time_set_timezone(int32_t zone_offset, int32_t daylight_saving_offset);

// The calendar.

// Returns 1 or 0, or a code if there is no such year.
int32_t kroRtcIsLeapYear(int32_t year);
// Returns the number of days, or a code if there is no such month.
int32_t kroRtcGetDaysInMonth(int32_t year, int32_t month);
// Returns 0 for Sunday to 6 for Saturday. Doesn't check whether there is such a day.
int32_t kroRtcGetDayOfWeek(int32_t year, int32_t month, int32_t day);
// Returns the code for the first field that is out of range, for example KRO_RTC_ERROR_DAY.
int32_t kroRtcCheckValid(const KroRtcDateTime* date);

// Conversions.

// Converts a date into a tick. Refuses a year or a month that doesn't exist. All other fields may
// be too large: 25 o'clock is one o'clock on the next day.
int32_t kroRtcGetTick(const KroRtcDateTime* date, KroRtcTick* tick);
// Converts a tick into a date.
int32_t kroRtcSetTick(KroRtcDateTime* date, const KroRtcTick* tick);
int32_t kroRtcGetTime_t(const KroRtcDateTime* date, int64_t* seconds);
int32_t kroRtcSetTime_t(KroRtcDateTime* date, int64_t seconds);
int32_t kroRtcGetWin32FileTime(const KroRtcDateTime* date, uint64_t* file_time);
int32_t kroRtcSetWin32FileTime(KroRtcDateTime* date, uint64_t file_time);
// Stores the seconds from the beginning of 2000 to the date.
int32_t kroRtcGetSystemTime(const KroRtcDateTime* date, uint64_t* seconds);
// Stores the date that is `seconds` after the beginning of 2000.
int32_t kroRtcSetSystemTime(KroRtcDateTime* date, uint64_t seconds);
// Returns -1 if the year isn't 1980 to 2107, and stores the nearest time that the format has.
int32_t kroRtcGetDosTime(const KroRtcDateTime* date, uint32_t* dos_time);
int32_t kroRtcSetDosTime(KroRtcDateTime* date, uint32_t dos_time);
int32_t kroRtcConvertUtcToLocalTime(const KroRtcTick* utc, KroRtcTick* local);
int32_t kroRtcConvertLocalTimeToUtc(const KroRtcTick* local, KroRtcTick* utc);
// Returns -1 if `a` is earlier than `b`, 0 if they are equal, and 1 if `a` is later.
int32_t kroRtcCompareTick(const KroRtcTick* a, const KroRtcTick* b);

// Arithmetic.

int32_t kroRtcTickAddTicks(KroRtcTick* to, const KroRtcTick* from, int64_t ticks);
int32_t kroRtcTickAddMicroseconds(KroRtcTick* to, const KroRtcTick* from, int64_t microseconds);
int32_t kroRtcTickAddSeconds(KroRtcTick* to, const KroRtcTick* from, int64_t seconds);
int32_t kroRtcTickAddMinutes(KroRtcTick* to, const KroRtcTick* from, int64_t minutes);
int32_t kroRtcTickAddHours(KroRtcTick* to, const KroRtcTick* from, int32_t hours);
int32_t kroRtcTickAddDays(KroRtcTick* to, const KroRtcTick* from, int32_t days);
int32_t kroRtcTickAddWeeks(KroRtcTick* to, const KroRtcTick* from, int32_t weeks);
// Goes to the same day of another month. If that month is too short, to its last day: a month after
// 31 January is 28 or 29 February. Fails if the result isn't in the years 1 to 9999.
int32_t kroRtcTickAddMonths(KroRtcTick* to, const KroRtcTick* from, int32_t months);
// Goes to the same day of another year. A year after 29 February is 28 February. Fails if the
// result isn't in the years 1 to 9999.
int32_t kroRtcTickAddYears(KroRtcTick* to, const KroRtcTick* from, int32_t years);

// Texts.

// Writes a date as in "Sun, 06 Nov 1994 08:49:37 +0100", in the time zone that is `offset` minutes
// east of UTC. `text` must have room for 32 bytes.
int32_t kroRtcFormatRFC2822(char* text, const KroRtcTick* utc, int32_t offset);
// Writes a date as kroRtcFormatRFC2822 does, in local time. `text` must have room for 32 bytes.
int32_t kroRtcFormatRFC2822LocalTime(char* text, const KroRtcTick* utc);
// Writes a date as in "1994-11-06T08:49:37.00+01:00", in the time zone that is `offset` minutes
// east of UTC. `text` must have room for 32 bytes.
int32_t kroRtcFormatRFC3339(char* text, const KroRtcTick* utc, int32_t offset);
// Writes a date as kroRtcFormatRFC3339 does, in local time. `text` must have room for 32 bytes.
int32_t kroRtcFormatRFC3339LocalTime(char* text, const KroRtcTick* utc);
// Reads a date in any of the forms that HTTP uses, in that of RFC 3339, or in that of mail if it
// begins with the weekday.
int32_t kroRtcParseDateTime(KroRtcTick* utc, const char* text);
int32_t kroRtcParseRFC3339(KroRtcTick* utc, const char* text);
