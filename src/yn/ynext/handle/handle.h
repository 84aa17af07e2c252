// How one thread ends another's blocking call. The call takes a Handle and, while it blocks,
// attaches a scope to it that knows how to abort the operation. Cancelling the handle reaches the
// scope, and the call returns the cancellation's code. A handle stays cancelled, and serves one
// call at a time.
//
// Locks: a handle's, then its scope's. Both are recursive, and held while CancelImpl runs.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/mutex.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

// What a call may say of its place in the source is accepted and not used.
#define KRO_YN_CALLER const char* = nullptr, int32_t = 0, const char* = nullptr

// The state that handles and scopes share. Cancellation is effective unless it is switched off or
// locked; one that arrives meanwhile is kept for CheckCancel, and never delivered to CancelImpl.
class Cancelable {
 public:
  // Fatal while it is locked or has a sub-cancelable, and so is Destroy.
  virtual ~Cancelable();

  // Fatal for one that is cancelled, switched off, locked or has a sub-cancelable.
  int32_t Init();
  int32_t Destroy();
  bool IsInit() const { return initialized_; }

  // From any thread. The code is not 0.
  void Cancel(int32_t errcode);
  // Only stores the code.
  void SetCancelErrorCode(int32_t errcode);

  bool IsCanceled() const { return m_cancelErrcode != 0; }
  bool IsCancelable() const { return m_cancelable && m_lockCount == 0; }
  // The code, if cancellation is effective; else 0.
  int32_t CheckCancel(KRO_YN_CALLER);
  int32_t CheckCancelImpl(KRO_YN_CALLER) const { return IsCancelable() ? +m_cancelErrcode : 0; }

  // Attaches `sub`, unless this is cancelled (its code) or has one (KRO_YN_EXT_ERROR_HANDLE_BUSY).
  int32_t SetupSubCancel(Cancelable* sub, KRO_YN_CALLER);
  // Detaches `sub`, or with null whichever is attached. No cancellation reaches it afterwards.
  void CleanupSubCancel(Cancelable* sub);

  // These hold for the attached sub-cancelables too. SetCancelable returns what was set before.
  bool SetCancelable(bool cancelable);
  void LockCancel(KRO_YN_CALLER);
  void UnlockCancel(KRO_YN_CALLER);

 protected:
  // Aborts the operation, and does not wait for the thread that is in it.
  virtual void CancelImpl(int32_t errcode) = 0;

 private:
  void AssertUnused();

  // Assertions print these names. The atomic ones are read without the lock.
  base::RecursiveMutex mutex_;
  std::atomic<int32_t> m_cancelErrcode = 0;
  std::atomic<bool> m_cancelable = true;
  std::atomic<int32_t> m_lockCount = 0;
  Cancelable* m_subCancel GUARDED_BY(mutex_) = nullptr;
  std::atomic<bool> initialized_ = false;
};

class Handle : public Object, public Cancelable {
 private:
  void CancelImpl(int32_t) override {}
};

// Lives on the stack of one blocking call. CallCancelable is the safe way to use one: a Begin that
// succeeded needs its End before the subclass is destroyed.
class CancelableScope : protected Cancelable {
 public:
  ~CancelableScope() override { Detach(); }

  // With a failure, which is that of SetupSubCancel, the operation is not to be started.
  int32_t Begin(Handle* handle, KRO_YN_CALLER);
  // The code of a cancellation since Begin, else `result`.
  int32_t End(int32_t result, KRO_YN_CALLER);

 private:
  void Detach();

  Handle* m_handle = nullptr;
};

#undef KRO_YN_CALLER

// Returns `operation()`, or the handle's code if it is cancelled before or during it. `abort()`
// runs on the cancelling thread, possibly just before `operation` begins, and has to hold for it
// even so.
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
