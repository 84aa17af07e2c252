// Dates that tests can compare and print.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <ostream>
#include <tuple>

#include "system/rtc/rtc.h"

inline bool operator==(const KroRtcDateTime& a, const KroRtcDateTime& b) {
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
  EXPECT_EQ(kroRtcSetTick(&date, &tick), 0);
  return date;
}

inline KroRtcTick TickOf(const KroRtcDateTime& date) {
  KroRtcTick tick = 0;
  EXPECT_EQ(kroRtcGetTick(&date, &tick), 0) << date;
  return tick;
}
