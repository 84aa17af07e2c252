#include "system/rtc/rtc_util.h"

#include "base/mutex.h"
#include "system/regmgr/regmgr.h"
#include "system/rtc/daylight_saving.h"
#include "system/rtc/ticks.h"

namespace {

constexpr int32_t kDaylightSavingMinutes = 60;

// Held while daylight saving is looked up and the kernel's time zone is set, so two threads can't
// set it in the wrong order.
base::Mutex mutex;
// 1 if the kernel's time zone has daylight saving now, 0 if not, and -1 before it is set for the
// first time.
int32_t g_is_summer_time GUARDED_BY(mutex) = -1;

struct Settings {
  uint32_t zone;
  int32_t daylight_saving;  // 1 follows the zone's rule
};

int32_t ReadSettings(Settings* settings) {
  int32_t zone;
  if (const int32_t result = kroRegMgrGetInt(setting::kTimeZone, &zone); result != 0) return result;
  settings->zone = static_cast<uint32_t>(zone);
  return kroRegMgrGetInt(setting::kDaylightSaving, &settings->daylight_saving);
}

bool IsSummerTime(const Settings& settings, KroRtcTick standard_time) {
  return settings.daylight_saving == 1 && rtc::isDuringDst(settings.zone, standard_time);
}

void SetZone(const Settings& settings, bool summer_time) REQUIRES(mutex) {
  g_is_summer_time = summer_time;
  kroRtcSetConf(0, 0, kroRtcUtilGetTimeZoneOffsetTime(settings.zone),
                summer_time ? kDaylightSavingMinutes : 0);
}

int32_t UpdateConf() REQUIRES(mutex) {
  Settings settings;
  if (const int32_t result = ReadSettings(&settings); result != 0) return result;
  KroRtcTick now;
  if (kroRtcGetCurrentTick(&now) != 0) return -1;
  const int32_t offset = kroRtcUtilGetTimeZoneOffsetTime(settings.zone);
  const bool summer_time = IsSummerTime(settings, rtc::Moved(now, offset, rtc::kMinute));
  if (g_is_summer_time != summer_time) SetZone(settings, summer_time);
  return 0;
}

}  // namespace

int32_t kroRtcUtilUpdateConf() {
  base::Lock lock(mutex);
  return UpdateConf();
}

int32_t kroRtcUtilSetConf(int32_t, int32_t, int32_t zone_offset) {
  base::Lock lock(mutex);
  kroRtcSetConf(0, 0, zone_offset, 0);
  g_is_summer_time = 0;
  UpdateConf();
  return 0;
}

int32_t kroRtcUtilSetCurrentClockLocalTime(const KroRtcDateTime* local) {
  if (local == nullptr) return -1;
  Settings settings;
  if (const int32_t result = ReadSettings(&settings); result != 0) return result;
  KroRtcTick standard_time;
  if (kroRtcGetTick(local, &standard_time) != 0) return -1;
  // While daylight saving is in force, `local` is an hour ahead of standard time. When it begins,
  // clocks skip an hour. If `local` lies in that hour, it is taken as standard time.
  const KroRtcTick hour_before = standard_time - rtc::kHour;
  if (IsSummerTime(settings, hour_before)) standard_time = hour_before;
  const int32_t offset = kroRtcUtilGetTimeZoneOffsetTime(settings.zone);
  const KroRtcTick utc = rtc::Moved(standard_time, -offset, rtc::kMinute);

  base::Lock lock(mutex);
  if (kroRtcSetCurrentTick(&utc) != 0) return -1;
  SetZone(settings, IsSummerTime(settings, standard_time));
  return 0;
}
