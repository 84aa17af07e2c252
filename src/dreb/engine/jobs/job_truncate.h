// The job that reserves a file's blocks before a package is written into it.
//
// It never succeeds on this processor, whose file system can't do that. Its result is
// kNotSupported, kNoFreeSpace if there isn't enough space, or the error with which the file can't
// be opened.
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
    orustring path;  // created if it is missing
    uint64_t size;
    // Called once with the job's result, if the job was queued. If it was cancelled, that is
    // kCanceled.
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
