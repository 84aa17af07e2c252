#include "platform/clock.h"

#include <time.h>

#include <algorithm>
#include <atomic>

#include "base/mutex.h"
#include "platform/deployment.h"
#include "platform/errors.h"
#include "platform/wait.h"

namespace platform {
namespace {

constexpr int64_t kNanoseconds = 1'000'000'000;
// 64 bits of nanoseconds reach 292 years to either side of 1970. 200 of them leave room for the
// shifts below.
constexpr int64_t kLastSecond = 200LL * 365 * 86400;

std::atomic<int64_t> passed_time{0};      // nanoseconds that PassTime has let pass
std::atomic<int64_t> real_time_shift{0};  // nanoseconds by which SetRealTime has moved its clock
std::atomic<TimeZone> time_zone{TimeZone{0, 0}};
std::atomic<int32_t> rtc_result{0};
std::atomic<uint8_t> rtc_status{1};

// The nanoseconds by which the time of day runs ahead of the host's, as set in device.conf.
int64_t ConfiguredShift() {
  static const int64_t shift = DeployedNumber("clock_shift") * kNanoseconds;
  return shift;
}

int64_t ReadHost(clockid_t host_clock) {
  timespec now;
  clock_gettime(host_clock, &now);
  return now.tv_sec * kNanoseconds + now.tv_nsec;
}

const int64_t process_start = ReadHost(CLOCK_MONOTONIC);

int64_t RealTime() { return ReadHost(CLOCK_REALTIME) + ConfiguredShift() + passed_time; }

// Splits a time into seconds, which are negative before 1970, and nanoseconds, which never are.
Timespec Split(int64_t nanoseconds) {
  int64_t seconds = nanoseconds / kNanoseconds;
  int64_t rest = nanoseconds % kNanoseconds;
  if (rest < 0) {
    --seconds;
    rest += kNanoseconds;
  }
  return {seconds, static_cast<int32_t>(rest)};
}

// Reads the clock of a thread's processor time. Linux gives these clocks negative numbers.
int32_t GetProcessorTime(int32_t clock_id, Timespec* time) {
  timespec used;
  if (clock_id >= 0 || clock_gettime(clock_id, &used) != 0) return -kInvalid;
  *time = {used.tv_sec, static_cast<int32_t>(used.tv_nsec)};
  return 0;
}

}  // namespace

Deadline Clock::now() { return Deadline(duration(ReadHost(CLOCK_MONOTONIC) + passed_time)); }

int32_t GetClock(int32_t clock_id, Timespec* time) {
  switch (clock_id) {
    case kRealTimeClock:
      *time = Split(RealTime() + real_time_shift);
      return 0;
    case kMonotonicClock:
      *time = Split(Now().time_since_epoch().count());
      return 0;
    case kUptimeClock:
      *time = Split(Now().time_since_epoch().count() - process_start);
      return 0;
    default:
      return GetProcessorTime(clock_id, time);
  }
}

int32_t SetRealTime(const Timespec& time) {
  if (time.seconds < -kLastSecond || time.seconds > kLastSecond) return -kInvalid;
  real_time_shift = time.seconds * kNanoseconds + time.nanoseconds - RealTime();
  return 0;
}

TimeZone GetTimeZone() { return time_zone; }
void SetTimeZone(TimeZone zone) { time_zone = zone; }

int32_t GetRtcTime(RtcTime* time) {
  const Timespec now = Split(RealTime());
  *time = {now.seconds, now.nanoseconds, rtc_status};
  return rtc_result;
}

bool PassTime(std::chrono::nanoseconds time) {
  {
    static base::Mutex mutex;
    base::Lock one_at_a_time(mutex);
    const int64_t latest =
        ReadHost(CLOCK_REALTIME) + passed_time + std::max<int64_t>(real_time_shift, 0);
    if (time.count() > kLastSecond * kNanoseconds - latest) return false;
    passed_time += time.count();
  }
  WakeTimedWaits();
  return true;
}

void SetRtcState(int32_t result, uint8_t status) {
  rtc_result = result;
  rtc_status = status;
}

}  // namespace platform
