// The coprocessor's clocks. They run like the host's but can be moved: the process sets its time of
// day, and tests let time pass (PassTime). The host's own clocks are never changed.
//
// When a test lets time pass, the waits of wait.h and everything that is built on them end early.
// The time-outs of sockets and event sets (net/) and those of thread.h follow real time.
#pragma once

#include <chrono>
#include <cstdint>

namespace platform {

// What std::chrono expects of a clock, apart from now(). `Clock` is the clock that inherits this.
template <typename Clock>
struct SteadyClock {
  using duration = std::chrono::nanoseconds;
  using rep = duration::rep;
  using period = duration::period;
  using time_point = std::chrono::time_point<Clock, duration>;
  static constexpr bool is_steady = true;
};

// The monotonic clock. All deadlines are moments on this clock.
struct Clock : SteadyClock<Clock> {
  static time_point now();
};
using Deadline = Clock::time_point;
// The deadline of a wait without a time limit.
constexpr Deadline kNever = Deadline::max();

inline Deadline Now() { return Clock::now(); }

// Returns the moment that is `time` from now, or kNever if that is a hundred years or more. No
// number that a server sends can therefore cause an overflow.
template <typename Rep, typename Period>
Deadline After(std::chrono::duration<Rep, Period> time) {
  if (std::chrono::duration<double>(time) >= std::chrono::years(100)) return kNever;
  return time > time.zero() ? Now() + std::chrono::ceil<Clock::duration>(time) : Now();
}

struct Timespec {
  int64_t seconds;
  int32_t nanoseconds;
};

// The coprocessor's numbers for its clocks. kUptimeClock counts from the start of the process.
enum ClockId : int32_t { kRealTimeClock = 0, kMonotonicClock = 4, kUptimeClock = 5 };

// Reads a clock: one of ClockId, or the clock of a thread's processor time, whose number comes from
// pthread_getcpuclockid. Returns -kInvalid if no clock has that number.
int32_t GetClock(int32_t clock_id, Timespec* time);

// Sets the time of day. The other clocks stay as they are. Returns -kInvalid for a time that is
// more than 200 years from 1970.
int32_t SetRealTime(const Timespec& time);

// The kernel's time zone, which is UTC until somebody sets it. The alignment lets the processor
// read and write it as a whole, so no thread ever sees half of a change.
struct alignas(8) TimeZone {
  int32_t minutes_east;  // standard time is UTC plus this
  int32_t daylight_saving_minutes;
};
TimeZone GetTimeZone();
void SetTimeZone(TimeZone zone);

struct RtcTime {
  int64_t seconds;  // since 1970
  int64_t nanoseconds;
  uint8_t status;  // bit 0 is set if the time is valid
};
// Reads the battery-backed clock. Nothing in this process sets this clock, not even SetRealTime.
int32_t GetRtcTime(RtcTime* time);

// Moves all clocks forward as if that time had passed, and ends the waits that would be over by
// then. Returns false and moves nothing if a clock would get more than 200 years away from 1970.
// Tests call this directly, and the lab through the pipe of clock_pipe.h.
bool PassTime(std::chrono::nanoseconds time);
// Sets the result and the status that GetRtcTime gives from now on. Only tests call this.
void SetRtcState(int32_t result, uint8_t status);

}  // namespace platform
