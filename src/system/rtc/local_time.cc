#include "system/rtc/local_time.h"

#include "system/kernel/time.h"
#include "system/rtc/ticks.h"

namespace rtc {

int32_t GetLocalOffset(int32_t* minutes) {
  int32_t zone_offset;
  int32_t daylight_saving_offset;
  const int32_t result = sys_time_get_timezone(&zone_offset, &daylight_saving_offset);
  if (result != 0) return result;
  *minutes = static_cast<int32_t>(int64_t{zone_offset} + daylight_saving_offset);
  return 0;
}

}  // namespace rtc

int32_t sys_time_get_timezone(int32_t* zone_offset, int32_t* daylight_saving_offset) {
  KroKernelTimezone zone;
  const int32_t result = kroKernelGettimezone(&zone);
  if (result != 0) return result;
  *zone_offset = zone.minutes_east;
  *daylight_saving_offset = zone.daylight_saving_minutes;
  return 0;
}

int32_t sys_time_set_timezone(int32_t zone_offset, int32_t daylight_saving_offset) {
  const KroKernelTimezone zone = {zone_offset, daylight_saving_offset};
  return kroKernelSettimeofday(nullptr, &zone);
}

int32_t kroRtcSetConf(int32_t, int32_t, int32_t zone_offset, int32_t daylight_saving_offset) {
  return sys_time_set_timezone(zone_offset, daylight_saving_offset);
}

int32_t kroRtcConvertUtcToLocalTime(const KroRtcTick* utc, KroRtcTick* local) {
  if (utc == nullptr || local == nullptr) return KRO_RTC_ERROR_NULL;
  int32_t offset;
  const int32_t result = rtc::GetLocalOffset(&offset);
  if (result != 0) return result;
  *local = rtc::Moved(*utc, offset, rtc::kMinute);
  return 0;
}

int32_t kroRtcConvertLocalTimeToUtc(const KroRtcTick* local, KroRtcTick* utc) {
  if (local == nullptr || utc == nullptr) return KRO_RTC_ERROR_NULL;
  int32_t offset;
  const int32_t result = rtc::GetLocalOffset(&offset);
  if (result != 0) return result;
  *utc = rtc::Moved(*local, -int64_t{offset}, rtc::kMinute);
  return 0;
}
