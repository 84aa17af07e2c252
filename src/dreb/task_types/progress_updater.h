// Stores a transfer's counts with its task, and passes each sample on to the next listener.
#pragma once

#include <cstdint>

#include "dreb/task_types/records.h"
#include "dreb/task_types/task_progress.h"

namespace oru {

// Stores the first and the last sample, and one every 32 MiB in between. An object belongs to
// one thread at a time.
class OruTaskProgressUpdater : public IOruTaskProgressListener {
 public:
  OruTaskProgressUpdater(IOruTaskProgressListener& listener, KroDrebTaskId task_id)
      : listener_(listener), task_id_(task_id) {}

  void TransferStarted(const OruTaskProgressEx& sample) override;
  void TransferProgressed(const OruTaskProgressEx& sample) override;
  void TransferEnded(const OruTaskProgressEx& sample) override;

  // Returns whether TransferProgressed will store this sample. A transfer that resumes from the
  // stored count has to check this first, and to force its data to the disk before it sends such a
  // sample.
  bool IsOverThreshold(const OruTaskProgressEx& sample) const;

 private:
  void Store(const OruTaskProgressEx& sample);

  IOruTaskProgressListener& listener_;
  const KroDrebTaskId task_id_;
  uint64_t stored_total_ = 0;
};

}  // namespace oru
