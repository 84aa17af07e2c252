// Stores a transfer's counts with its task, and passes each sample on. One thread at a time.
#pragma once

#include <cstdint>

#include "dreb/task_types/records.h"
#include "dreb/task_types/task_progress.h"

namespace oru {

// The first and the last sample are stored, and one every 32 MiB between. Who resumes from a stored
// count asks IsOverThreshold, and forces the data to the disk before it sends that sample.
class OruTaskProgressUpdater : public IOruTaskProgressListener {
 public:
  OruTaskProgressUpdater(IOruTaskProgressListener& listener, KroDrebTaskId task_id)
      : listener_(listener), task_id_(task_id) {}

  void TransferStarted(const OruTaskProgressEx& sample) override;
  void TransferProgressed(const OruTaskProgressEx& sample) override;
  void TransferEnded(const OruTaskProgressEx& sample) override;

  bool IsOverThreshold(const OruTaskProgressEx& sample) const;

 private:
  void Store(const OruTaskProgressEx& sample);

  IOruTaskProgressListener& listener_;
  const KroDrebTaskId task_id_;
  uint64_t stored_total_ = 0;
};

}  // namespace oru
