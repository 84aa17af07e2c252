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
  // The requester will read the outcome from the request, which so far contains only the result of
  // the exchange.
  if (outcome < 0) kroYnManagerCoreSetResultCode(address_.request_id, outcome);
  // The command is released only after its completion. Otherwise the user's next command could go
  // to another worker and find the cache without what this one has fetched.
  pool_->Release(*this);
  address_.callback(address_.request_id, outcome);
}

}  // namespace KroYnManager
