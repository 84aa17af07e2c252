#include "yn/ynext/handle/handle.h"

#include <utility>

#include "yn/ynext/panic.h"

namespace kro::yn {

Cancelable::~Cancelable() { AssertUnused(); }

void Cancelable::AssertUnused() {
  base::Lock hold(mutex_);
  KRO_YN_ASSERT(m_lockCount == 0);
  KRO_YN_ASSERT(m_subCancel == 0);
}

int32_t Cancelable::Init() {
  AssertUnused();
  KRO_YN_ASSERT(m_cancelErrcode == 0);
  KRO_YN_ASSERT(m_cancelable == true);
  return initialized_.exchange(true) ? KRO_YN_EXT_ERROR_ALREADY_INITIALIZED : 0;
}

int32_t Cancelable::Destroy() {
  AssertUnused();
  initialized_ = false;
  return 0;
}

void Cancelable::Cancel(int32_t errcode) {
  base::Lock hold(mutex_);
  SetCancelErrorCode(errcode);
  if (m_subCancel != nullptr) m_subCancel->Cancel(errcode);
  if (IsCancelable()) CancelImpl(errcode);
}

void Cancelable::SetCancelErrorCode(int32_t errcode) {
  KRO_YN_ASSERT(errcode != 0);
  m_cancelErrcode = errcode;
}

int32_t Cancelable::CheckCancel(const char*, int32_t, const char*) {
  base::Lock hold(mutex_);
  return CheckCancelImpl();
}

int32_t Cancelable::SetupSubCancel(Cancelable* sub, const char*, int32_t, const char*) {
  base::Lock hold(mutex_);
  if (const int32_t code = CheckCancelImpl(); code < 0) return code;
  if (m_subCancel != nullptr) return KRO_YN_EXT_ERROR_HANDLE_BUSY;
  m_subCancel = sub;
  return 0;
}

void Cancelable::CleanupSubCancel(Cancelable* sub) {
  base::Lock hold(mutex_);
  if (sub == nullptr || sub == m_subCancel) m_subCancel = nullptr;
}

bool Cancelable::SetCancelable(bool cancelable) {
  base::Lock hold(mutex_);
  if (m_subCancel != nullptr) m_subCancel->SetCancelable(cancelable);
  return m_cancelable.exchange(cancelable);
}

void Cancelable::LockCancel(const char*, int32_t, const char*) {
  base::Lock hold(mutex_);
  ++m_lockCount;
  if (m_subCancel != nullptr) m_subCancel->LockCancel();
}

void Cancelable::UnlockCancel(const char*, int32_t, const char*) {
  base::Lock hold(mutex_);
  if (m_subCancel != nullptr) m_subCancel->UnlockCancel();
  if (m_lockCount > 0) --m_lockCount;  // it is 0 here if `this` was attached after LockCancel
}

int32_t CancelableScope::Begin(Handle* handle, const char*, int32_t, const char*) {
  KRO_YN_ASSERT(m_handle == 0);
  int32_t result = Init();
  if (result == 0) result = handle->SetupSubCancel(this);
  if (result < 0) {
    Destroy();
    return result;
  }
  m_handle = handle;
  return 0;
}

int32_t CancelableScope::End(int32_t result, const char*, int32_t, const char*) {
  Detach();
  const int32_t code = CheckCancel();
  Destroy();
  return code < 0 ? code : result;
}

void CancelableScope::Detach() {
  if (Handle* handle = std::exchange(m_handle, nullptr)) handle->CleanupSubCancel(this);
}

}  // namespace kro::yn
