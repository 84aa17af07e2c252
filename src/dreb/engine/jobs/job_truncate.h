// Sets a file's blocks aside, on the job thread: the open's failure, kNoFreeSpace, or, since this
// file system can't do it, kNotSupported.
#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "dreb/base/dreb_error.h"
#include "dreb/base/job.h"

namespace oru {

class OruJobTruncate : public OruJob {
 public:
  struct Param {
    orustring path;  // made if it is missing
    uint64_t size;
    // Called once if the job was queued; with kCanceled after a cancel.
    std::function<void(int32_t result)> finished;
  };

  explicit OruJobTruncate(Param param) : OruJob("truncate"), param_(std::move(param)) {}

  int32_t Run() override;
  void Finished(int32_t result) override {
    if (param_.finished) param_.finished(IsCanceled() ? kCanceled : result);
  }

 private:
  const Param param_;
};

}  // namespace oru
