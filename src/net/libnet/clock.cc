#include "net/libnet/clock.h"

#include "platform/clock.h"

namespace {

int64_t Microseconds(platform::ClockId clock) {
  platform::Timespec time = {};
  platform::GetClock(clock, &time);
  return time.seconds * 1'000'000 + time.nanoseconds / 1'000;
}

}  // namespace

void kroNetGetSystemTime(uint64_t* time) {
  if (time != nullptr) *time = Microseconds(platform::kRealTimeClock);
}

int64_t net::MonotonicTime() { return Microseconds(platform::kMonotonicClock); }
