// The lock that all job queues share. It guards their lists, the items that their worker threads
// are running, and the status of each item.
//
// It is recursive because JobItem::Finish and JobItem::Cancel are called while it is held, and they
// may use the queues, which lock it again.
#pragma once

#include "common_lib/qam/thread/mutex.h"

namespace qam::job {

inline thread::RMutex job_lock("KroQamJob");

}  // namespace qam::job
