// Estimates the time that a transfer still needs, from its average rate since its start.
//
// On this processor there are never any estimates, because they need the ticks of OruUT::readTsc,
// which always returns 0 here.
#pragma once

#include <cstdint>

namespace oru {

// An object belongs to one thread at a time.
class OruRestTime {
 public:
  static bool isAvailableContentLength(uint64_t length) {
    return length != 0 && length != UINT64_MAX;
  }

  void clean() { *this = {}; }
  void stop() { clean(); }
  // Begins the measurement. `reserved` has no meaning. Estimates are `interval_ticks` apart.
  void start(uint64_t total, uint64_t done, uint64_t reserved, uint64_t interval_ticks);
  // Updates the number of transferred bytes. Returns true if it is time for a new estimate.
  bool run(uint64_t done);

  uint64_t getByteSec() const;  // 0 if unknown
  int32_t getRestSec() const;   // -1 if unknown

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
