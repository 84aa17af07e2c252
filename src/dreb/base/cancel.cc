#include "dreb/base/cancel.h"

namespace oru {

void OruCancel::Cancel() {
  base::Lock hold(g_cancel_mutex);
  if (callback_ != nullptr) callback_(argument_);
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
