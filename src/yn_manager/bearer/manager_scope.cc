#include "yn_manager/bearer/manager_scope.h"

#include "yn_manager/service/yn_manager_int.h"

namespace kro::yn {

void YnManagerCancelableScope::CancelImpl(int32_t) { kroYnManagerIntAbortRequest(request_id_); }

}  // namespace kro::yn
