// Points in time, and the monotonic clock.
#pragma once

#include <compare>
#include <cstdint>

#include "system/rtc/rtc.h"

int32_t kroYnGetSystemClockUsec(uint64_t* microseconds);

namespace kro::yn {

// A tick of system/rtc/rtc.h; 0 is no time. Arithmetic is modulo 2^64.
struct Time {
  // The clock that the user sets, and the one that the online service goes by. A failure leaves 0.
  static int32_t GetUserClock(Time* time);
  static int32_t GetNetworkClock(Time* time);

  // KRO_YN_ARCH_ERROR_INVALID_ARGUMENT for no time.
  int32_t ConvertToPosixTime(int64_t* seconds) const;

  // All of these change this time, the operators too.
  Time& AddMicroSeconds(int64_t count) { return Add(count, 1); }
  Time& AddSeconds(int64_t count) { return Add(count, 1'000'000); }
  Time& AddMinutes(int64_t count) { return Add(count, 60'000'000); }
  Time& AddHours(int64_t count) { return Add(count, 3'600'000'000); }
  Time& AddDays(int64_t count) { return Add(count, 86'400'000'000); }
  Time& operator+(const Time& other) { return Add(other.tick, 1); }
  Time& operator+(KroRtcTick ticks) { return Add(ticks, 1); }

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

// `size` is at least 128.
int32_t kroYnRtcFormatRFC3339(char* text, uint32_t size, const KroRtcTick* tick, int32_t offset);
inline constexpr auto kroYnRtcParseRFC3339 = kroRtcParseRFC3339;
int32_t kroYnRtcConvertToPosixTime(const kro::yn::Time* time, int64_t* seconds);
