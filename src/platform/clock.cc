#include "platform/clock.h"

#include <time.h>

#include <atomic>
#include <charconv>

#include "platform/device.h"
#include "platform/errors.h"

namespace platform {
namespace {

constexpr int64_t kNanoseconds = 1'000'000'000;
// What 64 bits of nanoseconds hold on either side of 1970, with room for shifts: 200 years.
constexpr int64_t kLastSecond = 200LL * 365 * 86400;

std::atomic<int64_t> passed_time{0};      // nanoseconds that tests let pass
std::atomic<int64_t> real_time_shift{0};  // nanoseconds by which the process set its clock
std::atomic<TimeZone> time_zone{TimeZone{0, 0}};
std::atomic<int32_t> rtc_result{0};
std::atomic<uint8_t> rtc_status{1};

// The seconds that device.conf lets pass before the start.
int64_t ConfiguredShift() {
  static const int64_t shift = [] {
    const std::string_view text = DeviceSetting("clock_shift", "0");
    int64_t seconds = 0;
    std::from_chars(text.data(), text.data() + text.size(), seconds);
    return seconds * kNanoseconds;
  }();
  return shift;
}

int64_t Read(clockid_t host_clock) {
  timespec now;
  clock_gettime(host_clock, &now);
  return now.tv_sec * kNanoseconds + now.tv_nsec + ConfiguredShift() + passed_time;
}

// Times before 1970 have negative seconds; nanoseconds always count upwards.
Timespec Split(int64_t nanoseconds) {
  int64_t seconds = nanoseconds / kNanoseconds;
  int64_t rest = nanoseconds % kNanoseconds;
  if (rest < 0) {
    --seconds;
    rest += kNanoseconds;
  }
  return {seconds, static_cast<int32_t>(rest)};
}

}  // namespace

int32_t GetClock(int32_t clock_id, Timespec* time) {
  switch (clock_id) {
    case kRealTimeClock:
      *time = Split(Read(CLOCK_REALTIME) + real_time_shift);
      return 0;
    case kMonotonicClock:
      *time = Split(Read(CLOCK_MONOTONIC));
      return 0;
    case kUptimeClock:
      *time = Split(Read(CLOCK_BOOTTIME));
      return 0;
    default:
      return -kInvalid;
  }
}

int32_t SetRealTime(const Timespec& time) {
  if (time.seconds < -kLastSecond || time.seconds > kLastSecond) return -kInvalid;
  real_time_shift = time.seconds * kNanoseconds + time.nanoseconds - Read(CLOCK_REALTIME);
  return 0;
}

TimeZone GetTimeZone() { return time_zone; }
void SetTimeZone(TimeZone zone) { time_zone = zone; }

int32_t GetRtcTime(RtcTime* time) {
  const Timespec now = Split(Read(CLOCK_REALTIME));
  *time = {now.seconds, now.nanoseconds, rtc_status};
  return rtc_result;
}

void PassTime(std::chrono::nanoseconds time) { passed_time += time.count(); }

void SetRtcState(int32_t result, uint8_t status) {
  rtc_result = result;
  rtc_status = status;
}

}  // namespace platform
