// Estimates a transfer's rate, as the average since its start, and the time that it still needs.
//
// It counts in ticks of OruUT::readTsc. Where those stand still, as on this processor, no estimate
// ever comes. One thread at a time.
#pragma once

#include <cstdint>

namespace oru {

class OruRestTime {
 public:
  static bool isAvailableContentLength(uint64_t length) {
    return length != 0 && length != UINT64_MAX;
  }

  void clean() { *this = {}; }
  void stop() { clean(); }
  void start(uint64_t total, uint64_t done, uint64_t reserved, uint64_t interval_ticks);
  // True when more than the interval has passed since it last was.
  bool run(uint64_t done);

  uint64_t getByteSec() const;  // 0 when unknown
  int32_t getRestSec() const;   // -1 when unknown

 private:
  uint64_t total_ = 0;
  uint64_t done_ = 0;
  uint64_t done_at_start_ = 0;
  uint64_t start_ticks_ = 0;
  uint64_t run_ticks_ = 0;
  uint64_t mark_ticks_ = 0;
  uint64_t interval_ticks_ = 0;
};

}  // namespace oru
