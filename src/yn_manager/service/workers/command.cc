#include "yn_manager/service/workers/command.h"

#include "yn_manager/requests/core.h"
#include "yn_manager/service/workers/worker_pool.h"

namespace KroYnManager {

void Command::Cancel(int32_t error) {
  kroYnManagerCoreAbortRequest(address_.request_id);
  WorkItem::Cancel(error);
}

void Command::Finish(int32_t result) {
  const int32_t outcome = Complete(result);
  // The requester reads the request, which knows only what the server said.
  if (outcome < 0) kroYnManagerCoreSetResultCode(address_.request_id, outcome);
  // Not before the completion: the user's next command would miss the cache on another worker.
  pool_->Release(*this);
  address_.callback(address_.request_id, outcome);
}

}  // namespace KroYnManager
