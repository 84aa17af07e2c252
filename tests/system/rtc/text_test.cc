#include <gtest/gtest.h>

#include <cstring>
#include <ctime>
#include <memory>
#include <random>

#include "support/code.h"
#include "system/rtc/dates.h"

namespace {

constexpr KroRtcTick k400Years = 146'097 * 24 * kHour;
constexpr KroRtcTick k1994 = 62'919'708'577'000'000;  // 1994-11-06 08:49:37

using Format = int32_t (*)(char*, const KroRtcTick*, int32_t);

std::string Text(Format format, KroRtcTick tick, int32_t offset) {
  char text[32] = "";
  EXPECT_EQ(format(text, &tick, offset), 0);
  return text;
}

TEST(DateText, Formats) {
  EXPECT_EQ(Text(kroRtcFormatRFC2822, k2013, 540), "Tue, 09 Jul 2013 21:34:56 +0900");
  EXPECT_EQ(Text(kroRtcFormatRFC2822, k2013, -300), "Tue, 09 Jul 2013 07:34:56 -0500");
  EXPECT_EQ(Text(kroRtcFormatRFC3339, k2013 + 780'000, 0), "2013-07-09T12:34:56.78Z");
  EXPECT_EQ(Text(kroRtcFormatRFC3339, k2013 + 780'000, 330), "2013-07-09T18:04:56.78+05:30");
  EXPECT_EQ(Text(kroRtcFormatRFC3339, k2013, -210), "2013-07-09T09:04:56.00-03:30");
}

TEST(DateText, FormatsNothingOutsideTheCalendar) {
  // These dates are before the first day, in the year 10000, and in a year that looks valid if only
  // its low 16 bits are kept.
  const struct {
    KroRtcTick tick;
    int32_t offset;
  } kCases[] = {{0, -1}, {20 * k400Years + k2013, 0}, {164 * k400Years + k2013, 0}};
  for (const auto& [tick, offset] : kCases) {
    char text[32] = "as it was";
    EXPECT_EQ(kroRtcFormatRFC2822(text, &tick, offset), KRO_RTC_ERROR_YEAR);
    EXPECT_EQ(kroRtcFormatRFC3339(text, &tick, offset), KRO_RTC_ERROR_YEAR);
    EXPECT_STREQ(text, "as it was");
  }
}

// Writes random dates as text, compares that with what the C library writes, and reads it back.
TEST(DateText, ReadsWhatItWrites) {
  std::mt19937_64 random(1);
  std::uniform_int_distribution<KroRtcTick> ticks(24 * kHour, TickOf({9999, 12, 31, 0, 0, 0, 0}));
  std::uniform_int_distribution<int32_t> offsets(-14 * 60, 14 * 60);
  for (int i = 0; i < 100'000 && !HasFailure(); ++i) {
    const KroRtcTick tick = ticks(random);
    const int32_t offset = offsets(random);

    const time_t local = static_cast<time_t>((tick + offset * kMinute) / 1'000'000) -
                         static_cast<time_t>(k1970 / 1'000'000);
    tm fields;
    gmtime_r(&local, &fields);
    char expected[32];
    strftime(expected, sizeof(expected), "%a, %d %b %4Y %H:%M:%S", &fields);
    const std::string mail = Text(kroRtcFormatRFC2822, tick, offset);
    EXPECT_EQ(mail.substr(0, mail.size() - 6), expected);
    KroRtcTick back = 0;
    EXPECT_EQ(kroRtcParseDateTime(&back, mail.c_str()), 0) << mail;
    EXPECT_EQ(back, tick - tick % 1'000'000) << mail;

    const std::string stamp = Text(kroRtcFormatRFC3339, tick, offset);
    EXPECT_EQ(kroRtcParseDateTime(&back, stamp.c_str()), 0) << stamp;
    EXPECT_EQ(back, tick - tick % 10'000) << stamp;
  }
}

TEST(DateText, ParsesWhatServersWrite) {
  constexpr KroRtcTick k0849 = k1994 - 37'000'000;
  const struct {
    const char* text;
    KroRtcTick tick;
  } kCases[] = {
      {"Sun, 06 Nov 1994 08:49:37 GMT", k1994},
      {"Sunday, 06-Nov-94 08:49:37 GMT", k1994},
      {"Sun Nov  6 08:49:37 1994", k1994},
      {" \t SUNDAY 6 november 1994 8:49:37", k1994},
      {"Sun Nov 06 8:49:37 1994 and more", k1994},
      {"Sun, 06 Nov 1994 08:49:37 +0100", k1994 - kHour},
      {"Sun, 06 Nov 1994 08:49:37 +0530", k1994 - 330 * kMinute},
      {"Sun, 06 Nov 1994 08:49:37 -0800", k1994 + 8 * kHour},
      {"Sun, 06 Nov 1994 08:49 GMT", k0849},
      {"Sun, 06 Nov 1994 08:49 JST", k0849},  // no zone without a second space
      {"Sun, 06 Nov 1994 08:49  JST", k0849 - 9 * kHour},
      {"Sun, 06 Nov 1994 25:00:00 GMT", TickOf({1994, 11, 7, 1, 0, 0, 0})},
      {"Sun, 06 Nov 1994 08:49:37 JST", k1994 - 9 * kHour},
      {"Sun, 06 Nov 1994 08:49:37 jst", k1994 - 9 * kHour},
      {"Sun, 06 Nov 1994 08:49:37 EETDST", k1994 - 3 * kHour},
      {"Sun, 06 Nov 1994 08:49:37 EET", k1994 - 2 * kHour},
      {"Sun, 06 Nov 1994 08:49:37 UTC", k1994},
      {"Sun, 06 Nov 1994 08:49:37 JT", k1994},  // capitals that end in T
      {"Sun, 06 Nov 1994 08:49:37 jt", k1994 - 450 * kMinute},
      {"Sun, 06 Nov 1994 08:49:37 A", k1994 - kHour},
      {"Sun, 06 Nov 1994 08:49:37 m", k1994 - 12 * kHour},
      {"Sun, 06 Nov 1994 08:49:37 N", k1994 + kHour},
      {"Sun, 06 Nov 1994 08:49:37 Y", k1994 + 12 * kHour},
      {"Sun, 06 Nov 1994 08:49:37 Z", k1994},
      {"Tue, 01 Jan 49 00:00:00 GMT", TickOf({2049, 1, 1, 0, 0, 0, 0})},
      {"Sat, 01 Jan 50 00:00:00 GMT", TickOf({1950, 1, 1, 0, 0, 0, 0})},
      {"1994-11-06T08:49:37.1234567+09:00", k1994 + 123'456 - 9 * kHour},
      {"1994-11-06t08:49:37z and more", k1994},
      {"1994-11-06T08:49:37.5-03:30", k1994 + 500'000 + 210 * kMinute},
  };
  for (const auto& [text, expected] : kCases) {
    KroRtcTick tick = 0;
    EXPECT_EQ(kroRtcParseDateTime(&tick, text), 0) << text;
    EXPECT_EQ(tick, expected) << text;
  }
}

TEST(DateText, RefusesWhatIsNoDate) {
  const struct {
    const char* text;
    int32_t result;
  } kCases[] = {
      {"", KRO_RTC_ERROR_TEXT},
      {"06 Nov 1994 08:49:37 GMT", KRO_RTC_ERROR_TEXT},
      {"Sun, 06 Nov 1994 26:00:00 GMT", KRO_RTC_ERROR_TEXT},
      {"Sun, 06 Nov 1994 08:49:37 J", KRO_RTC_ERROR_TEXT},
      {"Sun, 06 Nov 1994 08:49:37 +01:00", KRO_RTC_ERROR_TEXT},
      {"Sun, 06 Nov 994 08:49:37 GMT", KRO_RTC_ERROR_TEXT},
      {"Sun, 06 Nov 0000 08:49:37 GMT", KRO_RTC_ERROR_RANGE},
      {"Sun Nov  / 08:49:37 1994", KRO_RTC_ERROR_TEXT},
      {"Sun Nov  : 08:49:37 1994", KRO_RTC_ERROR_TEXT},
      {"Sun Nov  12 08:49:37 1994", KRO_RTC_ERROR_TEXT},
      {"1994-11-06 08:49:37Z", KRO_RTC_ERROR_DAY},
      {"1994-11-06T08:49:37+0900", KRO_RTC_ERROR_TEXT},
      {"1994-1x-06T08:49:37Z", KRO_RTC_ERROR_MONTH},
      {"1994-11- 6T08:49:37Z", KRO_RTC_ERROR_TEXT},
      {"1994-11-06T08:49:3.Z", KRO_RTC_ERROR_TEXT},
      // In UTC these dates are the day before the first one.
      {"0001-01-01T00:00:00+09:00", KRO_RTC_ERROR_RANGE},
      {"Mon, 01 Jan 0001 00:00:00 +0900", KRO_RTC_ERROR_RANGE},
  };
  for (const auto& [text, result] : kCases) {
    KroRtcTick tick = 7;
    EXPECT_EQ(kroRtcParseDateTime(&tick, text), result) << text;
    EXPECT_EQ(tick, 7u) << text;
  }
  KroRtcTick tick;
  EXPECT_EQ(kroRtcParseRFC3339(&tick, "x994-11-06T08:49:37Z"), KRO_RTC_ERROR_RANGE);
}

// Returns the first `size` characters of a text in a block of exactly that size, so that the
// address sanitizer notices if somebody reads past the end.
std::unique_ptr<char[]> Cut(std::string_view text, size_t size) {
  auto cut = std::make_unique<char[]>(size + 1);
  memcpy(cut.get(), text.data(), size);
  return cut;
}

TEST(DateText, ReadsNothingPastTheEnd) {
  for (std::string_view text : {"1994-11-06T08:49:37Z", "Sun, 06 Nov 1994 08:49:37 +0900",
                                "Sunday, 06-Nov-94 08:49:37 EETDST", "Sun, 06 Nov 1994 08:49  GMT",
                                "Sun Nov  6 08:49:37 1994", "Sun Nov 16 08:49:37 1994"}) {
    KroRtcTick tick;
    for (size_t size = 0; size < text.size(); ++size) {
      kroRtcParseDateTime(&tick, Cut(text, size).get());
      kroRtcParseRFC3339(&tick, Cut(text, size).get());
    }
    EXPECT_EQ(kroRtcParseDateTime(&tick, Cut(text, text.size()).get()), 0) << text;
  }
}

TEST(DateText, ReportsAMissingCharacterAsAWrongOne) {
  constexpr std::string_view kText = "1994-11-06T08:49:37.25+09:00";
  const struct {
    size_t below_size;
    int32_t result;
  } kCases[] = {{5, KRO_RTC_ERROR_YEAR},    {8, KRO_RTC_ERROR_MONTH},
                {11, KRO_RTC_ERROR_DAY},    {14, KRO_RTC_ERROR_HOUR},
                {17, KRO_RTC_ERROR_MINUTE}, {kText.size(), KRO_RTC_ERROR_TEXT}};
  size_t size = 0;
  for (const auto& [below_size, result] : kCases) {
    for (; size < below_size; ++size) {
      KroRtcTick tick;
      EXPECT_EQ(kroRtcParseRFC3339(&tick, Cut(kText, size).get()), result) << size;
    }
  }
}

TEST(RtcDateText, AMissingMonthIsBadForm) {
  KroRtcTick tick;
  EXPECT_EQ(Code(kroRtcParseDateTime(&tick, "Sun, 06  1994 08:49:37 GMT")), 0x80b50007);
}

}  // namespace
