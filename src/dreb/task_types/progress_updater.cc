#include "dreb/task_types/progress_updater.h"

#include "dreb/base/param/param_transaction.h"
#include "dreb/task_types/keys.h"

namespace oru {

void OruTaskProgressUpdater::TransferStarted(const OruTaskProgressEx& sample) {
  Store(sample);
  listener_.TransferStarted(sample);
}

void OruTaskProgressUpdater::TransferProgressed(const OruTaskProgressEx& sample) {
  if (IsOverThreshold(sample)) Store(sample);
  listener_.TransferProgressed(sample);
}

void OruTaskProgressUpdater::TransferEnded(const OruTaskProgressEx& sample) {
  Store(sample);
  listener_.TransferEnded(sample);
}

bool OruTaskProgressUpdater::IsOverThreshold(const OruTaskProgressEx& sample) const {
  constexpr uint64_t kThreshold = 32 << 20;
  return sample.total_transferred >= stored_total_ + kThreshold;
}

void OruTaskProgressUpdater::Store(const OruTaskProgressEx& sample) {
  OruParamTransaction values(task_id_);
  if (values.open() < 0) return;
  values.set(key::kTotalTransferred, sample.total_transferred);
  values.set(key::kTotalLength, sample.total_length);
  values.set(key::OfItem(key::kItemTransferred, sample.item_index), sample.transferred);
  values.set(key::OfItem(key::kItemLength, sample.item_index), sample.length);
  if (values.commit() == 0) stored_total_ = sample.total_transferred;
}

}  // namespace oru
