// The token through which a long operation is cancelled from another thread.
//
// The operation checks IsCanceled between its steps, and ends with kCanceled if that is true.
// Before it blocks in another library, it attaches a callback that makes that library return. The
// flag that IsCanceled returns is in a derived class, which sets it before it calls Cancel.
#pragma once

#include "base/mutex.h"
#include "platform/wait.h"

namespace oru {

class OruCancel {
 public:
  using Callback = void (*)(void* argument);

  OruCancel() = default;
  virtual ~OruCancel() = default;
  OruCancel(const OruCancel&) = delete;
  OruCancel& operator=(const OruCancel&) = delete;

  virtual bool IsCanceled() const { return false; }
  // Runs the attached callback, if there is one. It runs under a lock that all tokens share, so it
  // never runs after DetachCancelCall has returned.
  virtual void Cancel();
  // Waits until the token is cancelled, but no longer than until the deadline. Returns
  // IsCanceled().
  virtual bool AwaitCancel(platform::Deadline deadline) const;

  // A token has room for one callback. A second one is ignored.
  void AttachCancelCall(Callback callback, void* argument) const;
  // Removes the callback if it is this function. The argument isn't compared.
  void DetachCancelCall(Callback callback, void* argument) const;

 private:
  static inline constinit base::RecursiveMutex g_cancel_mutex;

  mutable Callback callback_ GUARDED_BY(g_cancel_mutex) = nullptr;
  mutable void* argument_ GUARDED_BY(g_cancel_mutex) = nullptr;
  mutable platform::Condition cancel_called_;
};

// A null token is never cancelled.
inline bool IsCanceled(const OruCancel* cancel) {
  return cancel != nullptr && cancel->IsCanceled();
}
// A null token is never cancelled, so the call waits until the deadline.
inline bool AwaitCancel(const OruCancel* cancel, platform::Deadline deadline) {
  const OruCancel never;
  return (cancel != nullptr ? cancel : &never)->AwaitCancel(deadline);
}

}  // namespace oru
