#include "system/kernel/time.h"

#include <chrono>

#include "platform/wait.h"
#include "system/kernel/error.h"

namespace {

constexpr int32_t kBadAddress = kroKernelError(platform::kBadAddress);

}  // namespace

int32_t kroKernelClockGettime(int32_t clock_id, KroKernelTimespec* time) {
  if (time == nullptr) return kBadAddress;
  return kernel::ResultOf(platform::GetClock(clock_id, time));
}

int32_t kroKernelClockGetres(int32_t clock_id, KroKernelTimespec* resolution) {
  KroKernelTimespec now;
  const int32_t result = kroKernelClockGettime(clock_id, &now);
  if (result == 0 && resolution != nullptr) *resolution = {0, 1};  // all count in nanoseconds
  return result;
}

int32_t kroKernelGettimeofday(KroKernelTimeval* time) {
  if (time == nullptr) return kBadAddress;
  KroKernelTimespec now;
  const int32_t result = platform::GetClock(platform::kRealTimeClock, &now);
  *time = {now.seconds, now.nanoseconds / 1000};
  return kernel::ResultOf(result);
}

int32_t kroKernelGettimezone(KroKernelTimezone* zone) {
  if (zone == nullptr) return kBadAddress;
  *zone = platform::GetTimeZone();
  return 0;
}

int32_t kroKernelSettimeofday(const KroKernelTimeval* time, const KroKernelTimezone* zone) {
  if (time != nullptr) {
    if (time->microseconds < 0 || time->microseconds >= 1'000'000) {
      return kroKernelError(platform::kInvalid);
    }
    const int32_t result = platform::SetRealTime({time->seconds, time->microseconds * 1000});
    if (result < 0) return kernel::ResultOf(result);
  }
  if (zone != nullptr) platform::SetTimeZone(*zone);
  return 0;
}

uint32_t kroKernelSleep(uint32_t seconds) {
  platform::Sleep(std::chrono::seconds(seconds));
  return 0;
}

int32_t kroKernelUsleep(uint32_t microseconds) {
  platform::Sleep(std::chrono::microseconds(microseconds));
  return 0;
}

int32_t kroKernelNanosleep(const KroKernelTimespec* time, KroKernelTimespec* left) {
  if (time == nullptr) return kBadAddress;
  if (time->seconds < 0 || time->nanoseconds < 0 || time->nanoseconds >= 1'000'000'000) {
    return kroKernelError(platform::kInvalid);
  }
  platform::Sleep(std::chrono::duration<double>(time->seconds + time->nanoseconds / 1e9));
  if (left != nullptr) *left = {};
  return 0;
}
