// The one lock of all job queues: it guards their lists, their workers' items and what the items
// note about themselves. It is recursive, because items are finished and cancelled under it and may
// use the queues then.
#pragma once

#include "common_lib/qam/thread/mutex.h"

namespace qam::job {

inline thread::RMutex job_lock("KroQamJob");

}  // namespace qam::job
