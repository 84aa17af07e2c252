// Lengths of time and the beginnings of some years, in ticks. Only the files of this library use
// them.
#pragma once

#include "system/rtc/rtc.h"

namespace rtc {

constexpr KroRtcTick kSecond = 1'000'000;
constexpr KroRtcTick kMinute = 60 * kSecond;
constexpr KroRtcTick kHour = 60 * kMinute;
constexpr KroRtcTick kDay = 24 * kHour;

constexpr KroRtcTick kYear1601 = 50'491'123'200'000'000;
constexpr KroRtcTick kYear1970 = 62'135'596'800'000'000;
constexpr KroRtcTick kYear2000 = 63'082'281'600'000'000;
constexpr KroRtcTick kYear2100 = 66'238'041'600'000'000;
constexpr KroRtcTick kYear10000 = 315'537'897'600'000'000;

// Returns the tick that is `amount` times `unit` later than `tick`, for example 3 times kHour. A
// negative amount leads to an earlier one. A result that is too large or below 0 wraps.
constexpr KroRtcTick Moved(KroRtcTick tick, int64_t amount, KroRtcTick unit) {
  return tick + static_cast<uint64_t>(amount) * unit;
}

// Converts the time of a clock that counts from the beginning of 1970, as Linux's do.
constexpr KroRtcTick TickOf(int64_t seconds, int64_t nanoseconds) {
  return Moved(kYear1970, seconds, kSecond) + static_cast<uint64_t>(nanoseconds / 1000);
}

}  // namespace rtc
