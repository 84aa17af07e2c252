/*
 * Checks the conversions between dates and other time formats with tables of dates, expected
 * results and expected values. Check takes a pair of functions, runs each date through the first
 * and, where nothing is lost, back through the second. The tables concentrate on the first and
 * last date of each format and the dates just outside. A last test passes null pointers to these
 * functions and to others of the library.
 */
#include <gtest/gtest.h>

#include "system/rtc/dates.h"

namespace {

struct Case {
  KroRtcDateTime date;
  int32_t result;
  // Wide enough for every format, and cast to the format's own type for the comparison. It is
  // compared after a failure too, since the functions store a value even then.
  uint64_t value;
};

// Converts each date. Converts it back too, unless the conversion has failed or lost a fraction of
// a second.
template <typename Value>
void Check(int32_t (*get)(const KroRtcDateTime*, Value*), int32_t (*set)(KroRtcDateTime*, Value),
           std::initializer_list<Case> cases) {
  for (const Case& c : cases) {
    // No table expects 7, so a function that stores nothing is noticed.
    Value value = 7;
    EXPECT_EQ(get(&c.date, &value), c.result) << c.date;
    EXPECT_EQ(value, static_cast<Value>(c.value)) << c.date;
    // The way back could only return the start of the second, or of a coarser unit, so such dates
    // would never compare equal.
    if (c.result != 0 || c.date.microsecond != 0) continue;
    KroRtcDateTime back;
    EXPECT_EQ(set(&back, value), 0);
    EXPECT_EQ(back, c.date);
  }
}

TEST(Conversions, Time_t) {
  // The third row is 2^31 seconds, which a signed 32-bit number can't hold. The fraction in the
  // fourth is cut off, not rounded up. The years 0 and 10000 count as out of range here, not as a
  // wrong year.
  Check(kroRtcGetTime_t, kroRtcSetTime_t,
        {{{1970, 1, 1, 0, 0, 0, 0}, 0, 0},
         {{2001, 9, 9, 1, 46, 40, 0}, 0, 1'000'000'000},
         {{2038, 1, 19, 3, 14, 8, 0}, 0, 2'147'483'648},
         {{9999, 12, 31, 23, 59, 59, 999'999}, 0, 253'402'300'799},
         {{1969, 12, 31, 23, 59, 59, 999'999}, KRO_RTC_ERROR_RANGE, 0},
         {{0, 1, 1, 0, 0, 0, 0}, KRO_RTC_ERROR_RANGE, 0},
         {{10'000, 1, 1, 0, 0, 0, 0}, KRO_RTC_ERROR_RANGE, 0}});
  KroRtcDateTime date;
  // This direction accepts times before 1970, although the other one refuses them.
  EXPECT_EQ(kroRtcSetTime_t(&date, -1), 0);
  EXPECT_EQ(date, (KroRtcDateTime{1969, 12, 31, 23, 59, 59, 0}));
}

TEST(Conversions, Win32FileTime) {
  // The unit is 100 nanoseconds, counted from 1601, so 3 microseconds add 30.
  Check(kroRtcGetWin32FileTime, kroRtcSetWin32FileTime,
        {{{1601, 1, 1, 0, 0, 0, 0}, 0, 0},
         {{1970, 1, 1, 0, 0, 0, 0}, 0, 116'444'736'000'000'000},
         {{1970, 1, 1, 0, 0, 0, 3}, 0, 116'444'736'000'000'030},
         {{1600, 12, 31, 23, 59, 59, 0}, KRO_RTC_ERROR_RANGE, 0}});
}

TEST(Conversions, SecondsSince2000) {
  // Dates outside the century give an error and the nearest value: the last second of 2099 for
  // 2100, and 0 for 1999.
  Check(kroRtcGetSystemTime, kroRtcSetSystemTime,
        {{{2000, 1, 1, 0, 0, 0, 0}, 0, 0},
         {{2000, 1, 2, 0, 0, 1, 0}, 0, 86'401},
         {{2099, 12, 31, 23, 59, 59, 999'999}, 0, 3'155'759'999},
         {{2100, 1, 1, 0, 0, 0, 0}, KRO_RTC_ERROR_RANGE, 3'155'759'999},
         {{1999, 12, 31, 23, 59, 59, 0}, KRO_RTC_ERROR_RANGE, 0}});
}

TEST(Conversions, DosTime) {
  // The upper 16 bits hold the years since 1980, the month and the day, the lower 16 the hour, the
  // minute and half the seconds. 2002-11-26 is 22 << 9 | 11 << 5 | 26 = 0x2d7a. In the third row
  // 59 seconds are stored as 29 and would come back as 58; its one microsecond makes Check skip
  // the way back. Dates out of range give -1 here and the nearest value.
  Check(kroRtcGetDosTime, kroRtcSetDosTime,
        {{{1980, 1, 1, 0, 0, 0, 0}, 0, 0x00210000},
         {{2002, 11, 26, 19, 25, 0, 0}, 0, 0x2d7a9b20},
         {{2107, 12, 31, 23, 59, 59, 1}, 0, 0xff9fbf7d},
         {{2108, 1, 1, 0, 0, 0, 0}, -1, 0xff9fbf7d},
         {{1979, 12, 31, 23, 59, 59, 0}, -1, 0}});
}

TEST(Conversions, RefuseNullPointers) {
  // All fields are 0, which is no valid date. The calls that get it with a null target must still
  // report the null pointer.
  KroRtcDateTime date{};
  KroRtcTick tick = 0;
  uint32_t dos_time;
  int64_t seconds;
  // All calls are made before the loop begins. A failure shows only the result, so the call has to
  // be found by trying them.
  for (int32_t result : {kroRtcGetTick(nullptr, &tick),
                         kroRtcGetTick(&date, nullptr),
                         kroRtcSetTick(nullptr, &tick),
                         kroRtcSetTick(&date, nullptr),
                         kroRtcCheckValid(nullptr),
                         kroRtcGetTime_t(nullptr, &seconds),
                         kroRtcGetTime_t(&date, nullptr),
                         kroRtcSetTime_t(nullptr, 0),
                         kroRtcGetWin32FileTime(nullptr, &tick),
                         kroRtcGetWin32FileTime(&date, nullptr),
                         kroRtcSetWin32FileTime(nullptr, 0),
                         kroRtcGetSystemTime(nullptr, &tick),
                         kroRtcGetSystemTime(&date, nullptr),
                         kroRtcSetSystemTime(nullptr, 0),
                         kroRtcGetDosTime(nullptr, &dos_time),
                         kroRtcGetDosTime(&date, nullptr),
                         kroRtcSetDosTime(nullptr, 0),
                         kroRtcConvertUtcToLocalTime(nullptr, &tick),
                         kroRtcConvertLocalTimeToUtc(&tick, nullptr),
                         kroRtcTickAddDays(nullptr, &tick, 1),
                         kroRtcTickAddMonths(&tick, nullptr, 1),
                         kroRtcFormatRFC2822(nullptr, &tick, 0),
                         kroRtcFormatRFC3339LocalTime(nullptr, &tick),
                         kroRtcGetCurrentTick(nullptr),
                         kroRtcSetCurrentTick(nullptr),
                         kroRtcGetCurrentClockLocalTime(nullptr)}) {
    EXPECT_EQ(result, KRO_RTC_ERROR_NULL);
  }
  // The parsers report a null pointer with another code, whether it is the target or the text.
  EXPECT_EQ(kroRtcParseDateTime(nullptr, ""), KRO_RTC_ERROR_ARGUMENT);
  EXPECT_EQ(kroRtcParseRFC3339(&tick, nullptr), KRO_RTC_ERROR_ARGUMENT);
}

}  // namespace
