#include "yn/ynext/time/time.h"

#include <algorithm>
#include <chrono>

#include "platform/clock.h"
#include "yn/ynext/yn_error.h"

using kro::yn::Time;

namespace {

int32_t ReadClock(int32_t (*clock)(KroRtcTick*), Time* time) {
  const int32_t result = clock(&time->tick);
  if (result < 0) time->tick = 0;
  return std::min(result, 0);
}

}  // namespace

int32_t kroYnGetSystemClockUsec(uint64_t* microseconds) {
  *microseconds = platform::Now().time_since_epoch() / std::chrono::microseconds(1);
  return 0;
}

int32_t Time::GetUserClock(Time* time) { return ReadClock(kroRtcGetCurrentTick, time); }
int32_t Time::GetNetworkClock(Time* time) { return ReadClock(kroRtcGetCurrentNetworkTick, time); }

int32_t Time::ConvertToPosixTime(int64_t* seconds) const {
  return kroYnRtcConvertToPosixTime(this, seconds);
}

int32_t kroYnRtcFormatRFC3339(char* text, uint32_t size, const KroRtcTick* tick, int32_t offset) {
  if (size < 128) return KRO_YN_ARCH_ERROR_BUFFER_TOO_SMALL;
  text[size - 1] = '\0';
  return kroRtcFormatRFC3339(text, tick, offset);
}

int32_t kroYnRtcConvertToPosixTime(const Time* time, int64_t* seconds) {
  if (time->tick == 0) return KRO_YN_ARCH_ERROR_INVALID_ARGUMENT;
  KroRtcDateTime date;
  const int32_t result = kroRtcSetTick(&date, &time->tick);
  return result < 0 ? result : kroRtcGetTime_t(&date, seconds);
}
