#include "dreb/base/cancel.h"

namespace oru {

void OruCancel::Cancel() {
  base::Lock hold(g_cancel_mutex);
  if (callback_ != nullptr) callback_(argument_);
  cancel_called_.NotifyAll();
}

bool OruCancel::AwaitCancel(platform::Deadline deadline) const {
  base::Lock hold(g_cancel_mutex);
  return cancel_called_.WaitUntil(g_cancel_mutex, deadline,
                                  [this]() REQUIRES(g_cancel_mutex) { return IsCanceled(); });
}

void OruCancel::AttachCancelCall(Callback callback, void* argument) const {
  base::Lock hold(g_cancel_mutex);
  if (callback_ != nullptr) return;
  callback_ = callback;
  argument_ = argument;
}

void OruCancel::DetachCancelCall(Callback callback, void*) const {
  base::Lock hold(g_cancel_mutex);
  if (callback_ == callback) callback_ = nullptr;
}

}  // namespace oru
