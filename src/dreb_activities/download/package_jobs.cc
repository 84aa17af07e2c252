#include "dreb_activities/download/package_jobs.h"

#include <chrono>
#include <optional>

#include "base/mutex.h"
#include "dreb/base/dreb_error.h"
#include "dreb/engine/jobs/job_manager.h"
#include "dreb/engine/jobs/job_truncate.h"
#include "platform/wait.h"

namespace oru {
namespace {

constexpr std::chrono::milliseconds kCancelCheckInterval(200);

// Does nothing here, because only the main system looks for a new title's patches.
class OruJobPatchChecker : public OruJob {
 public:
  explicit OruJobPatchChecker(const orustring& title_id) : OruJob(""), title_id_(title_id) {}

  int32_t Run() override { return CheckGamePatch(title_id_); }

 private:
  static int32_t CheckGamePatch(const orustring&) { return 0; }

  const orustring title_id_;
};

class Completion {
 public:
  void Report(int32_t result) {
    base::Lock hold(mutex_);
    result_ = result;
    reported_.NotifyAll();
  }

  std::optional<int32_t> WaitUntil(platform::Deadline deadline) {
    base::Lock hold(mutex_);
    reported_.WaitUntil(mutex_, deadline, [&]() REQUIRES(mutex_) { return result_.has_value(); });
    return result_;
  }

 private:
  base::Mutex mutex_;
  platform::Condition reported_;
  std::optional<int32_t> result_ GUARDED_BY(mutex_);
};

}  // namespace

int32_t RequestPatchCheck(const orustring& title_id) {
  return OruJobManager::Enqueue(MakeShared<OruJobPatchChecker>(title_id));
}

int32_t RequestUfsTruncate(const orustring& path, uint64_t size, const OruCancel* cancel) {
  Completion completion;
  const auto job = MakeShared<OruJobTruncate>(
      OruJobTruncate::Param{path, size, [&](int32_t result) { completion.Report(result); }});
  if (const int32_t error = OruJobManager::Enqueue(job); error < 0) return error;
  std::optional<int32_t> result;
  while (!result) {
    if (IsCanceled(cancel) && !job->IsCanceled()) OruJobManager::Cancel(job);
    result = completion.WaitUntil(platform::After(kCancelCheckInterval));
  }
  return job->IsCanceled() || IsCanceled(cancel) ? kCanceled : *result;
}

}  // namespace oru
