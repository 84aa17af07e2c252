#include "common_lib/qam/job/job_item.h"

#include "base/mutex.h"
#include "platform/log.h"

namespace qam::job {

JobItem::JobItem(const char* name, const Option*) : name_(name) {}

void JobItem::Cancel() { canceled_ = true; }
bool JobItem::IsCanceled() const { return canceled_; }

void JobItem::DumpInfo() const {
  const base::Lock hold(job_lock);
  platform::Log("  item [%s] : status=%c\n", name_.c_str(), "-wrf"[static_cast<int>(status_)]);
}

}  // namespace qam::job
