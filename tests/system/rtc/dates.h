// Dates that tests can compare and print.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <ostream>
#include <tuple>

#include "system/rtc/rtc.h"

constexpr KroRtcTick kSecond = 1'000'000;
constexpr KroRtcTick kMinute = 60 * kSecond;
constexpr KroRtcTick kHour = 60 * kMinute;
// 719,162 days lie between 0001-01-01 and 1970-01-01, each of 86,400 seconds.
constexpr KroRtcTick k1970 = 62'135'596'800'000'000;
constexpr KroRtcTick k2013 = 63'508'970'096'000'000;  // 2013-07-09 12:34:56

inline bool operator==(const KroRtcDateTime& a, const KroRtcDateTime& b) {
  // The tuple holds references into `date`, so the lambda has to take it by reference. With a copy
  // they would dangle on return.
  const auto fields = [](const KroRtcDateTime& date) {
    return std::tie(date.year, date.month, date.day, date.hour, date.minute, date.second,
                    date.microsecond);
  };
  return fields(a) == fields(b);
}

inline std::ostream& operator<<(std::ostream& out, const KroRtcDateTime& date) {
  char text[64];
  snprintf(text, sizeof(text), "%d-%02d-%02d %02d:%02d:%02d.%06u", date.year, date.month, date.day,
           date.hour, date.minute, date.second, date.microsecond);
  return out << text;
}

inline KroRtcDateTime DateOf(KroRtcTick tick) {
  KroRtcDateTime date{};
  // A failure is recorded but doesn't stop the test, which goes on with whatever `date` then
  // holds.
  EXPECT_EQ(kroRtcSetTick(&date, &tick), 0);
  return date;
}

inline KroRtcTick TickOf(const KroRtcDateTime& date) {
  KroRtcTick tick = 0;
  // Days and times that run over are accepted here, so this doesn't show that a date is valid.
  EXPECT_EQ(kroRtcGetTick(&date, &tick), 0) << date;
  return tick;
}
