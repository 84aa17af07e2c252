#include "dreb/engine/jobs/job_truncate.h"

#include "dreb/base/file/file_ex.h"
#include "dreb/base/file/file_ut.h"
#include "platform/file.h"

namespace oru {

int32_t OruJobTruncate::Run() {
  OruFileEx file;
  uint64_t room = 0;
  int32_t result = file.Open(param_.path.c_str(), platform::kReadWrite | platform::kCreate);
  if (result == 0) result = OruFileUT::getAvailableFreeSpace(room);
  if (result < 0) return result;
  return room < param_.size ? kNoFreeSpace : file.UfsTruncate(param_.size);
}

}  // namespace oru
