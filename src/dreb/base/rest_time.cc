/*
 * Estimates use values stored by start and run; the getters read no clock themselves, so their
 * results change just when run is called.
 */
#include "dreb/base/rest_time.h"

#include <algorithm>

#include "dreb/base/ut.h"

namespace oru {

void OruRestTime::start(uint64_t total, uint64_t done, uint64_t, uint64_t interval_ticks) {
  total_ = total;
  done_ = done_at_start_ = done;
  start_ticks_ = run_ticks_ = mark_ticks_ = OruUT::readTsc();
  interval_ticks_ = interval_ticks;
}

bool OruRestTime::run(uint64_t done) {
  done_ = done;
  run_ticks_ = OruUT::readTsc();
  if (run_ticks_ - mark_ticks_ <= interval_ticks_) return false;
  mark_ticks_ = run_ticks_;
  return true;
}

uint64_t OruRestTime::getByteSec() const {
  if (!isAvailableContentLength(total_) || done_ <= done_at_start_) return 0;
  // Without elapsed ticks the quotient would be infinite, which can't be converted to uint64_t.
  if (run_ticks_ == start_ticks_) return 0;
  const double ticks = run_ticks_ - start_ticks_;
  return (done_ - done_at_start_) / ticks * OruUT::getTscFrequency();
}

int32_t OruRestTime::getRestSec() const {
  const uint64_t rate = getByteSec();
  // The minimum keeps the subtraction from wrapping: total 100 and done 120 leave 0.
  return rate == 0 ? -1 : static_cast<int32_t>((total_ - std::min(done_, total_)) / rate);
}

}  // namespace oru
