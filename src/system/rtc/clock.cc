// Reads and sets the clock.
#include "system/kernel/time.h"
#include "system/rtc/local_time.h"
#include "system/rtc/ticks.h"

int32_t kroRtcInit() { return 0; }
int32_t kroRtcEnd() { return 0; }

uint32_t kroRtcGetTickResolution() { return rtc::kSecond; }

int32_t kroRtcGetCurrentTick(KroRtcTick* tick) {
  if (tick == nullptr) return KRO_RTC_ERROR_NULL;
  KroKernelTimespec now;
  const int32_t result = kroKernelClockGettime(platform::kRealTimeClock, &now);
  if (result != 0) return result;
  *tick = rtc::TickOf(now.seconds, now.nanoseconds);
  return 0;
}

int32_t kroRtcSetCurrentTick(const KroRtcTick* tick) {
  if (tick == nullptr) return KRO_RTC_ERROR_NULL;
  if (*tick < rtc::kYear1970) return KRO_RTC_ERROR_RANGE;
  const KroRtcTick since_1970 = *tick - rtc::kYear1970;
  const KroKernelTimeval time = {static_cast<int64_t>(since_1970 / rtc::kSecond),
                                 static_cast<int32_t>(since_1970 % rtc::kSecond)};
  return kroKernelSettimeofday(&time, nullptr);
}

int32_t kroRtcGetCurrentClock(KroRtcDateTime* date, int32_t offset) {
  if (date == nullptr) return KRO_RTC_ERROR_NULL;
  KroRtcTick now;
  const int32_t result = kroRtcGetCurrentTick(&now);
  if (result != 0) return result;
  now = rtc::Moved(now, offset, rtc::kMinute);
  return kroRtcSetTick(date, &now);
}

int32_t kroRtcGetCurrentClockLocalTime(KroRtcDateTime* date) {
  int32_t offset;
  const int32_t result = rtc::GetLocalOffset(&offset);
  return result == 0 ? kroRtcGetCurrentClock(date, offset) : result;
}
