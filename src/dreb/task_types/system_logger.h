// The engine's reports of its transfers. They do nothing here, because only the main system has a
// log for them.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/clock.h"
#include "dreb/task_types/records.h"

namespace oru {

class OruSystemLogger {
 public:
  // Measures the average rate of a transfer. An object belongs to one thread at a time.
  class Bandwidth {
   public:
    void StartLog() {
      bytes_ = 0;
      timer_.start();
    }
    void TransferLog(uint64_t bytes) { bytes_ += bytes; }
    void EndLog() { timer_.stop(); }
    // Returns kilobits per second, or 0 until a whole second has passed.
    int32_t GetKbps() const {
      const int64_t seconds = timer_.getElapsedSec();
      return seconds == 0 ? 0 : static_cast<int32_t>(bytes_ * 8 / seconds / 1000);
    }

   private:
    OruTimer timer_;
    uint64_t bytes_ = 0;
  };

  static int32_t ReportBandwidthDownloadData(int32_t /*kbps*/, KroDrebTaskSubType) { return 0; }
  static int32_t ReportBandwidthUploadData(int32_t /*kbps*/, KroDrebTaskSubType,
                                           int32_t /*service*/) {
    return 0;
  }
  static int32_t ReportDownloadSegmentCompleted(std::string_view /*title_id*/, uint64_t /*size*/) {
    return 0;
  }
};

}  // namespace oru
