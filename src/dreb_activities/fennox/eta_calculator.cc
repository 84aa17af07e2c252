#include "dreb_activities/fennox/eta_calculator.h"

#include "dreb/base/ut.h"
#include "dreb/fennox/fennox_ut.h"

namespace oru {

int32_t EtaCalculator::GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                         uint64_t& total) {
  return OruFennoxUT::ReflectProgress(ids, resolver_, bitmap_, installed, total);
}

int32_t EtaCalculator::GetTransferStatusInToDoList(const OruFennoxIdList& ids, uint64_t& installed,
                                                   uint64_t& total) {
  OruFennoxToDoList to_do;
  engine_.GetToDoList(to_do);
  return OruFennoxUT::ReflectProgress(ids, to_do, resolver_, bitmap_, installed, total);
}

int32_t EtaCalculator::CalculateEta(const OruFennoxIdList& ids, int64_t& seconds) {
  seconds = INT64_MAX;
  const uint64_t rate = bytes_per_second_;
  if (rate == 0) return 0;
  uint64_t installed = 0, total = 0;
  const int32_t result = GetTransferStatusInToDoList(ids, installed, total);
  if (result == 0) seconds = total > installed ? (total - installed) / rate + 1 : 0;
  return result;
}

void MeasuringEtaCalculator::updateBytesPerSec(const OruTaskProgressEx& sample) {
  OruTimeval now;
  if (OruUT::getTimeofday(now) < 0) return;
  if (start_seconds_ == 0) {
    start_seconds_ = now.seconds;
    start_bytes_ = sample.total_transferred;
  } else if (now.seconds > start_seconds_ && sample.total_transferred > start_bytes_) {
    bytes_per_second_ = (sample.total_transferred - start_bytes_) / (now.seconds - start_seconds_);
  }
}

}  // namespace oru
