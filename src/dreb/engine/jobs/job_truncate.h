// The job that sets a file's blocks aside before a package is written into it.
//
// It never succeeds on this processor, whose file system can't do that. Its result is
// kNotSupported, or kNoFreeSpace if there is no room, or the failure to open the file.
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
    // Called once with the job's result, if the job was queued. After a cancel that is kCanceled.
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
