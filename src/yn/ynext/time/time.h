// Points in time, and the monotonic clock.
#pragma once

#include <compare>
#include <cstdint>

#include "system/rtc/rtc.h"

// Reads the monotonic clock in microseconds, and returns 0.
int32_t kroYnGetSystemClockUsec(uint64_t* microseconds);

namespace kro::yn {

// A point in time, as a tick of system/rtc/rtc.h. 0 means "no time". Arithmetic wraps around at
// 2^64.
struct Time {
  // Reads the clock that the user sets. After a failure `time` is 0.
  static int32_t GetUserClock(Time* time);
  // Reads the time of the online service. After a failure `time` is 0.
  static int32_t GetNetworkClock(Time* time);

  // Converts the time to seconds since 1970. Returns KRO_YN_ARCH_ERROR_INVALID_ARGUMENT for "no
  // time".
  int32_t ConvertToPosixTime(int64_t* seconds) const;

  // ---- Arithmetic
  //
  // Every function changes the object and returns it. This is true even for the "+" operators.

  Time& AddMicroSeconds(int64_t count) { return Add(count, 1); }
  Time& AddSeconds(int64_t count) { return Add(count, 1'000'000); }
  Time& AddMinutes(int64_t count) { return Add(count, 60'000'000); }
  Time& AddHours(int64_t count) { return Add(count, 3'600'000'000); }
  Time& AddDays(int64_t count) { return Add(count, 86'400'000'000); }
  Time& operator+(const Time& other) { return Add(other.tick, 1); }
  Time& operator+(KroRtcTick ticks) { return Add(ticks, 1); }

  // ---- Comparisons, with another time or with a tick

  auto operator<=>(const Time&) const = default;
  auto operator<=>(KroRtcTick other) const { return tick <=> other; }
  bool operator==(const Time&) const = default;
  bool operator==(KroRtcTick other) const { return tick == other; }

  KroRtcTick tick = 0;

 private:
  Time& Add(uint64_t count, uint64_t unit) {
    tick += count * unit;
    return *this;
  }
};

}  // namespace kro::yn

// Writes a time in the format of RFC 3339, such as "2014-04-05T14:30:00.00Z". `offset` is the time
// zone's offset from UTC in minutes. `size` has to be 128 or more.
int32_t kroYnRtcFormatRFC3339(char* text, uint32_t size, const KroRtcTick* tick, int32_t offset);
inline constexpr auto kroYnRtcParseRFC3339 = kroRtcParseRFC3339;
int32_t kroYnRtcConvertToPosixTime(const kro::yn::Time* time, int64_t* seconds);
