// Calculates for a game how much of some chunks is installed, and how long the rest will take
// ("ETA" is the estimated time of arrival). The game may call it from any thread.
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
  // The fennox engine, the table and the bitmap have to outlive the calculator.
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
  // Calculates how many seconds it takes until the chunks are installed. Chunks that aren't on the
  // to-do list are ignored. Stores INT64_MAX while the rate is 0.
  int32_t CalculateEta(const OruFennoxIdList& ids, int64_t& seconds) override;

 protected:
  std::atomic<uint64_t> bytes_per_second_;

 private:
  const OruFennox& engine_;
  const OruFennoxChunkResolver& resolver_;
  const OruFennoxBitmap& bitmap_;
};

// Uses the average rate since the first progress sample of the transfer. The samples come from one
// thread, and are passed on to `next`.
class MeasuringEtaCalculator : public EtaCalculator, public IOruTaskProgressListener {
 public:
  MeasuringEtaCalculator(const OruFennox& engine, const OruFennoxChunkResolver& resolver,
                         const OruFennoxBitmap& bitmap, IOruTaskProgressListener& next)
      : EtaCalculator(engine, resolver, bitmap, 0), next_(next) {}

  void TransferStarted(const OruTaskProgressEx& sample) override {
    start_seconds_ = 0;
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
