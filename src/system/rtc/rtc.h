// Clock and calendar: time as one count, dates, their texts, and arithmetic on them.
//
// A tick is a microsecond since 0001-01-01 00:00:00 in the Gregorian calendar extended backwards,
// UTC unless a function says local. Offsets are minutes east of UTC. All functions are safe from
// any thread.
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
int32_t kroRtcInit();
int32_t kroRtcEnd();
uint32_t kroRtcGetTickResolution();  // ticks a second
int32_t kroRtcGetCurrentTick(KroRtcTick* tick);
int32_t kroRtcSetCurrentTick(const KroRtcTick* tick);
int32_t kroRtcGetCurrentClock(KroRtcDateTime* date, int32_t offset);
int32_t kroRtcGetCurrentClockLocalTime(KroRtcDateTime* date);
// The battery-backed clock with the offset from the settings: the time that the online service
// goes by, whatever the user has set the clock to.
int32_t kroRtcGetCurrentNetworkTick(KroRtcTick* tick);
// That offset; 6 and 0 seconds when the settings have none.
int32_t kroRtcGetRegDateNetworkOffset(int64_t* seconds);

// The kernel's time zone.
int32_t kroRtcSetConf(int32_t, int32_t, int32_t zone_offset, int32_t daylight_saving_offset);
int32_t sys_time_get_timezone(int32_t* zone_offset, int32_t* daylight_saving_offset);
int32_t sys_time_set_timezone(int32_t zone_offset, int32_t daylight_saving_offset);

// The calendar.
int32_t kroRtcIsLeapYear(int32_t year);
int32_t kroRtcGetDaysInMonth(int32_t year, int32_t month);
int32_t kroRtcGetDayOfWeek(int32_t year, int32_t month, int32_t day);  // 0 Sunday; checks nothing
int32_t kroRtcCheckValid(const KroRtcDateTime* date);

// Conversions.
// Checks the year and the month; days and times run on into the next month, day or hour.
int32_t kroRtcGetTick(const KroRtcDateTime* date, KroRtcTick* tick);
int32_t kroRtcSetTick(KroRtcDateTime* date, const KroRtcTick* tick);
int32_t kroRtcGetTime_t(const KroRtcDateTime* date, int64_t* seconds);
int32_t kroRtcSetTime_t(KroRtcDateTime* date, int64_t seconds);
int32_t kroRtcGetWin32FileTime(const KroRtcDateTime* date, uint64_t* file_time);
int32_t kroRtcSetWin32FileTime(KroRtcDateTime* date, uint64_t file_time);
int32_t kroRtcGetSystemTime(const KroRtcDateTime* date, uint64_t* seconds);  // since 2000
int32_t kroRtcSetSystemTime(KroRtcDateTime* date, uint64_t seconds);
int32_t kroRtcGetDosTime(const KroRtcDateTime* date, uint32_t* dos_time);
int32_t kroRtcSetDosTime(KroRtcDateTime* date, uint32_t dos_time);
int32_t kroRtcConvertUtcToLocalTime(const KroRtcTick* utc, KroRtcTick* local);
int32_t kroRtcConvertLocalTimeToUtc(const KroRtcTick* local, KroRtcTick* utc);
int32_t kroRtcCompareTick(const KroRtcTick* a, const KroRtcTick* b);  // -1, 0 or 1

// Arithmetic, modulo 2^64. The destination may be the source. Months and years go by the calendar:
// a day that the month reached does not have becomes its last.
int32_t kroRtcTickAddTicks(KroRtcTick* to, const KroRtcTick* from, int64_t ticks);
int32_t kroRtcTickAddMicroseconds(KroRtcTick* to, const KroRtcTick* from, int64_t microseconds);
int32_t kroRtcTickAddSeconds(KroRtcTick* to, const KroRtcTick* from, int64_t seconds);
int32_t kroRtcTickAddMinutes(KroRtcTick* to, const KroRtcTick* from, int64_t minutes);
int32_t kroRtcTickAddHours(KroRtcTick* to, const KroRtcTick* from, int32_t hours);
int32_t kroRtcTickAddDays(KroRtcTick* to, const KroRtcTick* from, int32_t days);
int32_t kroRtcTickAddWeeks(KroRtcTick* to, const KroRtcTick* from, int32_t weeks);
int32_t kroRtcTickAddMonths(KroRtcTick* to, const KroRtcTick* from, int32_t months);
int32_t kroRtcTickAddYears(KroRtcTick* to, const KroRtcTick* from, int32_t years);

// Texts. `text` has room for 32 bytes.
int32_t kroRtcFormatRFC2822(char* text, const KroRtcTick* utc, int32_t offset);
int32_t kroRtcFormatRFC2822LocalTime(char* text, const KroRtcTick* utc);
int32_t kroRtcFormatRFC3339(char* text, const KroRtcTick* utc, int32_t offset);
int32_t kroRtcFormatRFC3339LocalTime(char* text, const KroRtcTick* utc);
// Any of the date forms of HTTP and mail, and RFC 3339's.
int32_t kroRtcParseDateTime(KroRtcTick* utc, const char* text);
int32_t kroRtcParseRFC3339(KroRtcTick* utc, const char* text);
