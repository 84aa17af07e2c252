/*
 * Checks the tick arithmetic of the calendar in two ways. ForManyMoments feeds the same kind of
 * moments to two tests, which work out the expected result with std::chrono and compare it. The
 * other tests use fixed dates at the edges: leap days, fields out of range, months that run over
 * and amounts that wrap. DateOf and TickOf, which carry dates to and from ticks, expect success
 * themselves, so calls that should fail go to the kroRtc functions directly.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include "system/rtc/dates.h"

namespace {

using std::chrono::microseconds;
using std::chrono::sys_days;
using std::chrono::sys_time;
using std::chrono::year;
using std::chrono::year_month_day;

// Ticks are microseconds counted from the start of 0001-01-01. The years 1 to 9999 have 3,652,059
// days of 86,400,000,000 ticks each, and the last tick is one less than their product.
constexpr KroRtcTick kLastTick = 315'537'897'599'999'999;  // 9999-12-31 23:59:59.999999
constexpr sys_days kFirstDay = year(1) / 1 / 1;

// A moment between the years 1 and 9999, in the types of the standard library's calendar.
struct Moment {
  // Members are initialized in the order of their declaration. `day` is computed from `time`, so
  // it has to stay declared after it.
  explicit Moment(KroRtcTick t)
      : tick(t),
        time(kFirstDay + microseconds(t)),
        day(std::chrono::floor<std::chrono::days>(time)) {}

  KroRtcTick tick;
  sys_time<microseconds> time;
  sys_days day;
};

// Calls `check` with the first and the last moment and with 100,000 random ones between them.
template <typename Check>
void ForManyMoments(Check check) {
  // Random ticks would hardly ever hit the two ends, so these are checked by name.
  check(Moment(0));
  check(Moment(kLastTick));
  // The fixed seed makes a failure repeatable from run to run.
  std::mt19937_64 random(1);
  std::uniform_int_distribution<KroRtcTick> ticks(0, kLastTick);
  // The loop ends at the first failure, as one wrong rule could otherwise print thousands of
  // messages.
  for (int i = 0; i < 100'000 && !testing::Test::HasFailure(); ++i) check(Moment(ticks(random)));
}

TEST(Calendar, DatesAgreeWithTheStandardLibrary) {
  ForManyMoments([](const Moment& moment) {
    const year_month_day expected = moment.day;
    // What is left after taking off midnight is the time of day, which hh_mm_ss splits into its
    // fields.
    const std::chrono::hh_mm_ss clock(moment.time - moment.day);
    const KroRtcDateTime date = DateOf(moment.tick);
    EXPECT_EQ(date, (KroRtcDateTime{static_cast<uint16_t>(int(expected.year())),
                                    static_cast<uint16_t>(unsigned(expected.month())),
                                    static_cast<uint16_t>(unsigned(expected.day())),
                                    static_cast<uint16_t>(clock.hours().count()),
                                    static_cast<uint16_t>(clock.minutes().count()),
                                    static_cast<uint16_t>(clock.seconds().count()),
                                    static_cast<uint32_t>(clock.subseconds().count())}));
    EXPECT_EQ(TickOf(date), moment.tick);
    EXPECT_EQ(kroRtcCheckValid(&date), 0);
    // Both sides count the days of the week from Sunday as 0 to Saturday as 6.
    EXPECT_EQ(kroRtcGetDayOfWeek(date.year, date.month, date.day),
              static_cast<int32_t>(std::chrono::weekday(moment.day).c_encoding()));
  });
}

TEST(Calendar, MonthsAgreeWithTheStandardLibrary) {
  std::mt19937 random(2);
  // 30,000 months are 2,500 years, so the sums land inside the calendar as well as beyond either
  // end.
  std::uniform_int_distribution<int32_t> months(-30'000, 30'000);
  ForManyMoments([&](const Moment& moment) {
    const int32_t count = months(random);
    year_month_day reached = year_month_day(moment.day) + std::chrono::months(count);
    // Adding months in std::chrono keeps the number of the day even where the month is too short.
    // January 31 plus one month gives February 31, which isn't ok(), and becomes February 28 or 29
    // here.
    if (!reached.ok()) reached = reached.year() / reached.month() / std::chrono::last;
    const bool in_calendar = reached.year() >= year(1) && reached.year() <= year(9999);
    // This is negative for dates before the year 1, so it is converted to a tick only if the date
    // is in the calendar.
    const microseconds expected = sys_days(reached) - kFirstDay + (moment.time - moment.day);

    KroRtcTick tick = moment.tick;
    // Source and target are the same tick, so this also covers adding in place. After a range
    // error the tick must still hold its old value.
    EXPECT_EQ(kroRtcTickAddMonths(&tick, &tick, count), in_calendar ? 0 : KRO_RTC_ERROR_RANGE);
    EXPECT_EQ(tick, in_calendar ? static_cast<KroRtcTick>(expected.count()) : moment.tick);
  });
}

TEST(Calendar, YearsKeepTheDayWhereTheyHaveIt) {
  const KroRtcTick leap_day = TickOf({2016, 2, 29, 12, 0, 0, 1});
  KroRtcTick tick;
  EXPECT_EQ(kroRtcTickAddYears(&tick, &leap_day, 1), 0);
  EXPECT_EQ(DateOf(tick), (KroRtcDateTime{2017, 2, 28, 12, 0, 0, 1}));
  EXPECT_EQ(kroRtcTickAddYears(&tick, &leap_day, -4), 0);
  EXPECT_EQ(DateOf(tick), (KroRtcDateTime{2012, 2, 29, 12, 0, 0, 1}));
  // 2016 - 2016 is the year 0 and 2016 + 7984 the year 10000, the nearest years outside on either
  // side. With INT32_MAX the sum of the years no longer fits 32 bits.
  for (int32_t years : {-2016, 7984, INT32_MIN, INT32_MAX}) {
    EXPECT_EQ(kroRtcTickAddYears(&tick, &leap_day, years), KRO_RTC_ERROR_RANGE);
  }
  // Begins in a year that doesn't fit 16 bits, and leads back into the calendar.
  const KroRtcTick far = kLastTick + 1 + 86'400'000'000 * 146'097 * 200;  // the year 90000
  // 146,097 days are 400 years, so 200 times as many lead from the year 10000 to 90000, and 90000
  // - 88000 is 2000.
  EXPECT_EQ(kroRtcTickAddYears(&tick, &far, -88'000), 0);
  EXPECT_EQ(DateOf(tick), (KroRtcDateTime{2000, 1, 1, 0, 0, 0, 0}));
}

TEST(Calendar, ChecksFieldsInTheirOrder) {
  // Several rows have wrong values in all the later fields too, so their result shows which field
  // is looked at first. February 29 is valid in 2000 but not in 1900, since a century is a leap
  // year only if 400 divides it.
  const struct {
    KroRtcDateTime date;
    int32_t result;
  } kCases[] = {
      {{0, 0, 0, 24, 60, 60, 1'000'000}, KRO_RTC_ERROR_YEAR},
      {{10'000, 1, 1, 0, 0, 0, 0}, KRO_RTC_ERROR_YEAR},
      {{2000, 0, 0, 24, 60, 60, 1'000'000}, KRO_RTC_ERROR_MONTH},
      {{2000, 13, 1, 0, 0, 0, 0}, KRO_RTC_ERROR_MONTH},
      {{2000, 2, 0, 24, 60, 60, 1'000'000}, KRO_RTC_ERROR_DAY},
      {{2000, 2, 29, 0, 0, 0, 0}, 0},
      {{1900, 2, 29, 0, 0, 0, 0}, KRO_RTC_ERROR_DAY},
      {{2000, 2, 1, 24, 60, 60, 1'000'000}, KRO_RTC_ERROR_HOUR},
      {{2000, 2, 1, 23, 60, 60, 1'000'000}, KRO_RTC_ERROR_MINUTE},
      {{2000, 2, 1, 23, 59, 60, 1'000'000}, KRO_RTC_ERROR_SECOND},
      {{2000, 2, 1, 23, 59, 59, 1'000'000}, KRO_RTC_ERROR_MICROSECOND},
      {{2000, 2, 1, 23, 59, 59, 999'999}, 0},
  };
  for (const auto& [date, result] : kCases) EXPECT_EQ(kroRtcCheckValid(&date), result) << date;
}

TEST(Calendar, DaysAndTimesRunOnIntoTheNextMonth) {
  // June 31 is July 1, hour 25 makes it 01:00 on July 2, 60 minutes make it 02:00 and 60 seconds
  // 02:01.
  EXPECT_EQ(TickOf({2015, 6, 31, 25, 60, 60, 0}), TickOf({2015, 7, 2, 2, 1, 0, 0}));
  EXPECT_EQ(TickOf({2015, 6, 0, 0, 0, 0, 0}), TickOf({2015, 5, 31, 0, 0, 0, 0}));

  // Neither failing call may write its result, so the 7 has to survive both. A day may run over,
  // but not to before the first tick, and a month may not run over at all.
  KroRtcTick tick = 7;
  const KroRtcDateTime before_the_first_day = {1, 1, 0, 0, 0, 0, 0};
  EXPECT_EQ(kroRtcGetTick(&before_the_first_day, &tick), KRO_RTC_ERROR_RANGE);
  const KroRtcDateTime no_month = {2015, 13, 1, 0, 0, 0, 0};
  EXPECT_EQ(kroRtcGetTick(&no_month, &tick), KRO_RTC_ERROR_MONTH);
  EXPECT_EQ(tick, 7u);
}

TEST(Calendar, AddsAmountsModulo2To64) {
  KroRtcTick tick = TickOf({2016, 2, 20, 0, 0, 0, 0});
  // February 20 plus one week and two days is the 29th. A tick is a microsecond, so the last two
  // calls add up to 13.
  kroRtcTickAddWeeks(&tick, &tick, 1);
  kroRtcTickAddDays(&tick, &tick, 2);
  kroRtcTickAddHours(&tick, &tick, 3);
  kroRtcTickAddMinutes(&tick, &tick, 4);
  kroRtcTickAddSeconds(&tick, &tick, 5);
  kroRtcTickAddMicroseconds(&tick, &tick, 6);
  kroRtcTickAddTicks(&tick, &tick, 7);
  EXPECT_EQ(DateOf(tick), (KroRtcDateTime{2016, 2, 29, 3, 4, 5, 13}));

  // Adding the lowest number twice wraps, and leads back to the start.
  const KroRtcTick start = tick;
  for (auto add : {kroRtcTickAddTicks, kroRtcTickAddMicroseconds, kroRtcTickAddSeconds,
                   kroRtcTickAddMinutes}) {
    // Twice INT64_MIN is -2^64, and any multiple of that is 0 modulo 2^64, whatever the length of
    // the unit.
    add(&tick, &tick, INT64_MIN);
    add(&tick, &tick, INT64_MIN);
    EXPECT_EQ(tick, start);
  }
  for (auto add : {kroRtcTickAddHours, kroRtcTickAddDays, kroRtcTickAddWeeks}) {
    // These functions take 32-bit amounts. The three add up to 0, so the steps cancel out even if
    // one of them wraps.
    add(&tick, &tick, INT32_MIN);
    add(&tick, &tick, INT32_MAX);
    add(&tick, &tick, 1);
    EXPECT_EQ(tick, start);
  }
}

}  // namespace
