// The token through which a long operation is cancelled from another thread.
//
// The operation asks IsCanceled between its steps and ends with kCanceled. While it blocks in
// another library it attaches a callback that breaks the block. A derived token keeps the flag: it
// sets that first, and then calls this Cancel.
#pragma once

#include "base/mutex.h"

namespace oru {

class OruCancel {
 public:
  using Callback = void (*)(void* argument);

  OruCancel() = default;
  virtual ~OruCancel() = default;
  OruCancel(const OruCancel&) = delete;
  OruCancel& operator=(const OruCancel&) = delete;

  virtual bool IsCanceled() const { return false; }
  // Runs the callback under the one lock of all tokens, so it doesn't run after it was detached.
  virtual void Cancel();

  // There is room for one; a second is ignored.
  void AttachCancelCall(Callback callback, void* argument) const;
  // Only the function is compared.
  void DetachCancelCall(Callback callback, void* argument) const;

 private:
  static inline constinit base::RecursiveMutex g_cancel_mutex;

  mutable Callback callback_ GUARDED_BY(g_cancel_mutex) = nullptr;
  mutable void* argument_ GUARDED_BY(g_cancel_mutex) = nullptr;
};

inline bool IsCanceled(const OruCancel* cancel) {
  return cancel != nullptr && cancel->IsCanceled();
}

}  // namespace oru
