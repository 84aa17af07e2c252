// Handles, with which one thread can end another thread's blocking call.
//
// Every blocking call takes a Handle. While the call blocks, a scope is attached to the handle, and
// the scope knows how to abort the operation. Another thread can then call Cancel on the handle.
// This aborts the operation, and the blocking call returns the code that was passed to Cancel. A
// handle serves one call at a time. It can't be reset: once it is cancelled, every later call with
// it fails immediately.
//
// Cancel locks the handle and then its scope, and holds both locks while CancelImpl runs. The locks
// are recursive.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/mutex.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

// Parameters for the caller's position in the source. They are accepted, but ignored.
#define KRO_YN_CALLER const char* = nullptr, int32_t = 0, const char* = nullptr

// The common base of handles and scopes. Each can have one other Cancelable attached to it, its
// "sub-cancelable", which is cancelled together with it. This is how a scope is attached to its
// handle.
//
// Cancellation can be switched off (SetCancelable) or locked (LockCancel). If Cancel is called in
// that state, it only stores the code. CheckCancel returns the code once cancellation is possible
// again, but CancelImpl is never called for it.
class Cancelable {
 public:
  // Ends the process if the object is locked or still has a sub-cancelable.
  virtual ~Cancelable();

  // Prepares the object for use. Returns KRO_YN_EXT_ERROR_ALREADY_INITIALIZED if it is called
  // again. Ends the process if the object is cancelled, switched off or locked, or has a
  // sub-cancelable.
  int32_t Init();
  // Ends the process if the object is locked or still has a sub-cancelable.
  int32_t Destroy();
  bool IsInit() const { return initialized_; }

  // Cancels this object and the sub-cancelable that is attached to it. Any thread may call it.
  // `errcode` becomes the result of the blocking call, so it has to be negative; 0 ends the
  // process.
  void Cancel(int32_t errcode);
  // Stores the code as Cancel does, but aborts nothing.
  void SetCancelErrorCode(int32_t errcode);

  bool IsCanceled() const { return m_cancelErrcode != 0; }
  bool IsCancelable() const { return m_cancelable && m_lockCount == 0; }
  // Returns the code of a cancellation. Returns 0 if there has been none, and while cancellation is
  // switched off or locked.
  int32_t CheckCancel(KRO_YN_CALLER);
  // Returns what CheckCancel returns, but doesn't wait for the lock.
  int32_t CheckCancelImpl(KRO_YN_CALLER) const { return IsCancelable() ? +m_cancelErrcode : 0; }

  // Attaches `sub`, which is then cancelled together with this object. Returns the code if this
  // object is already cancelled, and KRO_YN_EXT_ERROR_HANDLE_BUSY if something else is attached.
  int32_t SetupSubCancel(Cancelable* sub, KRO_YN_CALLER);
  // Detaches `sub`, or whatever is attached if `sub` is null. No cancellation reaches it
  // afterwards.
  void CleanupSubCancel(Cancelable* sub);

  // Switches cancellation on or off for this object and its sub-cancelable. Returns what was set
  // before.
  bool SetCancelable(bool cancelable);
  // Keeps this object and its sub-cancelable from being cancelled until UnlockCancel has been
  // called as often as this.
  void LockCancel(KRO_YN_CALLER);
  // Undoes one call of LockCancel.
  void UnlockCancel(KRO_YN_CALLER);

 protected:
  // Aborts the operation. It must not wait for the thread that runs the operation.
  virtual void CancelImpl(int32_t errcode) = 0;

 private:
  void AssertUnused();

  base::RecursiveMutex mutex_;
  std::atomic<int32_t> m_cancelErrcode = 0;
  std::atomic<bool> m_cancelable = true;
  std::atomic<int32_t> m_lockCount = 0;
  Cancelable* m_subCancel GUARDED_BY(mutex_) = nullptr;
  std::atomic<bool> initialized_ = false;
};

// The handle itself. It has no operation of its own to abort: the scope that is attached to it has.
class Handle : public Object, public Cancelable {
 private:
  void CancelImpl(int32_t) override {}
};

// Connects one blocking call to its handle, from Begin to End. A subclass aborts the operation in
// its CancelImpl. After a Begin that succeeded, End has to be called before the subclass is
// destroyed, or another thread might still cancel it. CallCancelable, below, does all this.
class CancelableScope : protected Cancelable {
 public:
  ~CancelableScope() override { Detach(); }

  // Attaches the scope to `handle`. If this fails, with a code of SetupSubCancel, the operation
  // must not be started.
  int32_t Begin(Handle* handle, KRO_YN_CALLER);
  // Detaches the scope. Returns the code if the handle has been cancelled since Begin, and
  // otherwise `result`.
  int32_t End(int32_t result, KRO_YN_CALLER);

 private:
  void Detach();

  Handle* m_handle = nullptr;
};

#undef KRO_YN_CALLER

// Calls `operation()`, which may block, and returns its result. If the handle is cancelled before
// the operation or during it, the result is the handle's code. The cancelling thread calls
// `abort()`, sometimes just before the operation begins. The operation has to end early in that
// case too.
template <typename Abort, typename Operation>
int32_t CallCancelable(Handle* handle, Abort abort, Operation operation) {
  class Scope final : public CancelableScope {
   public:
    explicit Scope(Abort& action) : action_(action) {}
    ~Scope() override { End(0); }  // in case `operation` throws

   private:
    void CancelImpl(int32_t) override { action_(); }
    Abort& action_;
  } scope(abort);
  if (const int32_t result = scope.Begin(handle); result < 0) return result;
  return scope.End(operation());
}

}  // namespace kro::yn
