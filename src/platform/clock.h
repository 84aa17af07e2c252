// The coprocessor's clocks. They follow the host's, moved by what the process sets and by what
// tests and the lab move; the host's own clock is never changed.
//
// Moved time ends the waits of wait.h and all that is built on them. The time-outs of sockets and
// epoll sets, and those of the host's thread library (thread.h), stay real.
#pragma once

#include <chrono>
#include <cstdint>

namespace platform {

// The monotonic clock, which all deadlines are on.
struct Clock {
  using duration = std::chrono::nanoseconds;
  using rep = duration::rep;
  using period = duration::period;
  using time_point = std::chrono::time_point<Clock>;
  static constexpr bool is_steady = true;
  static time_point now();
};
using Deadline = Clock::time_point;
constexpr Deadline kNever = Deadline::max();

inline Deadline Now() { return Clock::now(); }

// No time wraps, whatever a server has asked for: from a hundred years on it is kNever.
template <typename Rep, typename Period>
Deadline After(std::chrono::duration<Rep, Period> time) {
  if (std::chrono::duration<double>(time) >= std::chrono::years(100)) return kNever;
  return time > time.zero() ? Now() + std::chrono::ceil<Clock::duration>(time) : Now();
}

struct Timespec {
  int64_t seconds;
  int32_t nanoseconds;
};

// The coprocessor's numbers. The uptime counts from the start of the process.
enum ClockId : int32_t { kRealTimeClock = 0, kMonotonicClock = 4, kUptimeClock = 5 };

// Reads a clock; -kInvalid for an unknown one.
int32_t GetClock(int32_t clock_id, Timespec* time);

// Moves the real-time clock to `time`. The other clocks stay as they are. -kInvalid for a time more
// than 200 years from 1970.
int32_t SetRealTime(const Timespec& time);

// The kernel's time zone: minutes east of UTC, to be added to UTC for local time. Always read and
// written as a whole, hence the alignment. Both are 0 until something sets them.
struct alignas(8) TimeZone {
  int32_t minutes_east;
  int32_t daylight_saving_minutes;
};
TimeZone GetTimeZone();
void SetTimeZone(TimeZone zone);

// The battery-backed clock, which nothing here sets. Bit 0 of `status` says that the time is valid.
struct RtcTime {
  int64_t seconds;  // since 1970
  int64_t nanoseconds;
  uint8_t status;
};
int32_t GetRtcTime(RtcTime* time);

// For tests and the lab (clock_pipe.h). Moves all clocks forward as if that time had passed. False,
// and nothing moves, if that leads further than they count, some 200 years from 1970.
bool PassTime(std::chrono::nanoseconds time);
// For tests. What GetRtcTime answers from now on: a platform result, and the status byte.
void SetRtcState(int32_t result, uint8_t status);

}  // namespace platform
