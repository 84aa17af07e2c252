// Tells a game how much of some chunks is there, and how long the rest will take ("ETA" is the
// estimated time of arrival). The game may ask from any thread.
#pragma once

#include <atomic>
#include <cstdint>

#include "dreb/fennox/bitmap.h"
#include "dreb/fennox/chunk_resolver.h"
#include "dreb/fennox/fennox.h"
#include "dreb/task_types/task_progress.h"

namespace oru {

class EtaCalculator : public IOruFennoxEtaCalculator {
 public:
  // The engine, the table and the bitmap outlive the calculator.
  EtaCalculator(const OruFennox& engine, const OruFennoxChunkResolver& resolver,
                const OruFennoxBitmap& bitmap, uint64_t bytes_per_second)
      : bytes_per_second_(bytes_per_second),
        engine_(engine),
        resolver_(resolver),
        bitmap_(bitmap) {}

  int32_t GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                            uint64_t& total) override;
  int32_t GetTransferStatusInToDoList(const OruFennoxIdList& ids, uint64_t& installed,
                                      uint64_t& total) override;
  // Gives the seconds until the chunks are there. A chunk that isn't in the to-do list doesn't
  // count. The answer is INT64_MAX while the rate is 0.
  int32_t CalculateEta(const OruFennoxIdList& ids, int64_t& seconds) override;

 protected:
  std::atomic<uint64_t> bytes_per_second_;

 private:
  const OruFennox& engine_;
  const OruFennoxChunkResolver& resolver_;
  const OruFennoxBitmap& bitmap_;
};

// Measures the rate itself: the average since the first sample of the transfer. The samples come
// from one thread, and are passed on to `next`.
class MeasuringEtaCalculator : public EtaCalculator, public IOruTaskProgressListener {
 public:
  MeasuringEtaCalculator(const OruFennox& engine, const OruFennoxChunkResolver& resolver,
                         const OruFennoxBitmap& bitmap, IOruTaskProgressListener& next)
      : EtaCalculator(engine, resolver, bitmap, 0), next_(next) {}

  void TransferStarted(const OruTaskProgressEx& sample) override {
    updateBytesPerSec(sample);
    next_.TransferStarted(sample);
  }
  void TransferProgressed(const OruTaskProgressEx& sample) override {
    updateBytesPerSec(sample);
    next_.TransferProgressed(sample);
  }
  void TransferEnded(const OruTaskProgressEx& sample) override {
    updateBytesPerSec(sample);
    next_.TransferEnded(sample);
  }

 private:
  void updateBytesPerSec(const OruTaskProgressEx& sample);

  IOruTaskProgressListener& next_;
  int64_t start_seconds_ = 0;  // 0 before the first sample
  uint64_t start_bytes_ = 0;
};

}  // namespace oru
