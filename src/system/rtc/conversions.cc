// Converts dates from and to the time formats of other systems. If a format has no value for a
// date, the nearest value is stored and an error is returned.
#include "system/rtc/ticks.h"

namespace {

constexpr uint64_t kFileTimesInTick = 10;

// The last moment that the time format of MS-DOS has. The format begins with 1980 and counts in
// steps of two seconds:
//   bits 25-31 year - 1980, 21-24 month, 16-20 day, 11-15 hour, 5-10 minute, 0-4 second / 2
constexpr uint32_t kLastDosTime = 0xff9fbf7d;

void SetDate(KroRtcDateTime* date, KroRtcTick tick) { kroRtcSetTick(date, &tick); }

// Stores how many ticks after `epoch` a date is. Stores 0 and returns an error if it is earlier or
// isn't a valid date.
int32_t GetSince(KroRtcTick epoch, const KroRtcDateTime& date, KroRtcTick* ticks) {
  KroRtcTick tick;
  *ticks = 0;
  if (const int32_t result = kroRtcGetTick(&date, &tick); result != 0) return result;
  if (tick < epoch) return KRO_RTC_ERROR_RANGE;
  *ticks = tick - epoch;
  return 0;
}

}  // namespace

int32_t kroRtcGetTime_t(const KroRtcDateTime* date, int64_t* seconds) {
  if (date == nullptr || seconds == nullptr) return KRO_RTC_ERROR_NULL;
  KroRtcTick ticks;
  const int32_t result = GetSince(rtc::kYear1970, *date, &ticks);
  *seconds = static_cast<int64_t>(ticks / rtc::kSecond);
  return result;
}

int32_t kroRtcSetTime_t(KroRtcDateTime* date, int64_t seconds) {
  if (date == nullptr) return KRO_RTC_ERROR_NULL;
  SetDate(date, rtc::Moved(rtc::kYear1970, seconds, rtc::kSecond));
  return 0;
}

int32_t kroRtcGetWin32FileTime(const KroRtcDateTime* date, uint64_t* file_time) {
  if (date == nullptr || file_time == nullptr) return KRO_RTC_ERROR_NULL;
  KroRtcTick ticks;
  const int32_t result = GetSince(rtc::kYear1601, *date, &ticks);
  *file_time = ticks * kFileTimesInTick;
  return result;
}

int32_t kroRtcSetWin32FileTime(KroRtcDateTime* date, uint64_t file_time) {
  if (date == nullptr) return KRO_RTC_ERROR_NULL;
  SetDate(date, rtc::kYear1601 + file_time / kFileTimesInTick);
  return 0;
}

int32_t kroRtcGetSystemTime(const KroRtcDateTime* date, uint64_t* seconds) {
  if (date == nullptr || seconds == nullptr) return KRO_RTC_ERROR_NULL;
  constexpr KroRtcTick kEnd = rtc::kYear2100 - rtc::kYear2000;
  KroRtcTick ticks;
  int32_t result = GetSince(rtc::kYear2000, *date, &ticks);
  if (ticks >= kEnd) {
    ticks = kEnd - 1;
    result = KRO_RTC_ERROR_RANGE;
  }
  *seconds = ticks / rtc::kSecond;
  return result;
}

int32_t kroRtcSetSystemTime(KroRtcDateTime* date, uint64_t seconds) {
  if (date == nullptr) return KRO_RTC_ERROR_NULL;
  SetDate(date, rtc::kYear2000 + seconds * rtc::kSecond);
  return 0;
}

int32_t kroRtcGetDosTime(const KroRtcDateTime* date, uint32_t* dos_time) {
  if (date == nullptr || dos_time == nullptr) return KRO_RTC_ERROR_NULL;
  if (date->year < 1980 || date->year >= 2108) {
    *dos_time = date->year < 1980 ? 0 : kLastDosTime;
    return -1;
  }
  *dos_time = (date->year - 1980u) << 25 | uint32_t{date->month} << 21 | uint32_t{date->day} << 16 |
              uint32_t{date->hour} << 11 | uint32_t{date->minute} << 5 | date->second / 2u;
  return 0;
}

int32_t kroRtcSetDosTime(KroRtcDateTime* date, uint32_t dos_time) {
  if (date == nullptr) return KRO_RTC_ERROR_NULL;
  const auto bits = [dos_time](int first, int count) {
    return static_cast<uint16_t>(dos_time >> first & ((1u << count) - 1));
  };
  *date = {.year = static_cast<uint16_t>(1980 + bits(25, 7)),
           .month = bits(21, 4),
           .day = bits(16, 5),
           .hour = bits(11, 5),
           .minute = bits(5, 6),
           .second = static_cast<uint16_t>(2 * bits(0, 5)),
           .microsecond = 0};
  return 0;
}
