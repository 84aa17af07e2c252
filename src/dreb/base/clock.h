// The engine's clock and stopwatch.
#pragma once

#include <cstdint>

#include "dreb/base/ut.h"
#include "system/rtc/rtc.h"

namespace oru {

// The time of day in UTC.
class OruRtc {
 public:
  static int32_t getCurrentTick(KroRtcTick* tick) { return kroRtcGetCurrentTick(tick); }
  static int32_t getCurrentClock(KroRtcDateTime* date) { return kroRtcGetCurrentClock(date, 0); }
};

// A stopwatch for one thread at a time.
class OruTimer {
 public:
  int32_t start() {
    stop_ = {};
    return OruUT::getTimeofday(start_);
  }
  int32_t stop() { return OruUT::getTimeofday(stop_); }
  bool isRunning() const { return start_.seconds != 0 && stop_.seconds == 0; }

  // Returns the whole seconds from `start` until now, even after `stop`. Returns 0 if the clock has
  // been set back.
  int64_t getElapsedSec() const {
    OruTimeval now = start_;
    OruUT::getTimeofday(now);
    const int64_t seconds = now.seconds - start_.seconds - (now.microseconds < start_.microseconds);
    return seconds > 0 ? seconds : 0;
  }

 private:
  OruTimeval start_ = {};
  OruTimeval stop_ = {};
};

}  // namespace oru
