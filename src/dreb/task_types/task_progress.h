// A sample of a running transfer's progress, and the interface for listeners that get such samples.
#pragma once

#include <cstdint>

namespace oru {

struct OruTaskProgressEx {
  uint64_t length = 0;  // of the current item
  uint64_t transferred = 0;
  uint64_t total_length = 0;  // of the task
  uint64_t total_transferred = 0;
  uint32_t item_index = 0;
  uint32_t item_count = 0;
};

class IOruTaskProgressListener {
 public:
  virtual ~IOruTaskProgressListener() = default;
  virtual void TransferStarted(const OruTaskProgressEx& sample) = 0;
  virtual void TransferProgressed(const OruTaskProgressEx& sample) = 0;
  virtual void TransferEnded(const OruTaskProgressEx& sample) = 0;
};

}  // namespace oru
