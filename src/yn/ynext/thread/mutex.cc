/*
 * Puts objects around the plain mutex and condition functions and tracks whether Init has been
 * called. A Cond borrows its Mutex by pointer and passes the wrapped mutex on in Wait, so the
 * Mutex has to outlive the Cond's waits.
 */
#include "yn/ynext/thread/mutex.h"

#include <utility>

#include "platform/log.h"
#include "yn/ynext/panic.h"

namespace kro::yn {

int32_t Mutex::Init(const char* name, uint32_t attributes) {
  if (initialized_) return KRO_YN_EXT_ERROR_ALREADY_INITIALIZED;
  const int32_t result = kroYnMutexInit(&mutex_, name, attributes);
  initialized_ = result == 0;
  return result;
}

int32_t Mutex::Destroy() {
  // Clears the flag as it reads it, so the destructor's call after an explicit Destroy does
  // nothing.
  if (std::exchange(initialized_, false)) kroYnMutexDestroy(&mutex_);
  return 0;
}

int32_t Mutex::Lock() {
  const int32_t ret = kroYnMutexLock(&mutex_);
  if (ret != 0) platform::Log("Mutex lock failed. ret=%x\n", ret);
  KRO_YN_ASSERT(ret == 0);
  return 0;
}

int32_t Mutex::Unlock() {
  const int32_t ret = kroYnMutexUnlock(&mutex_);
  if (ret != 0) platform::Log("Mutex unlock failed. ret=%x\n", ret);
  KRO_YN_ASSERT(ret == 0);
  return 0;
}

int32_t Cond::Init(const char*, Mutex* mutex) {
  if (IsInit()) return KRO_YN_EXT_ERROR_ALREADY_INITIALIZED;
  mutex_ = mutex;
  return 0;
}

int32_t Cond::Wait(uint32_t timeout_us) {
  if (!IsInit()) return KRO_YN_EXT_ERROR_NOT_INITIALIZED;
  return kroYnCondTimedwait(&condition_, &mutex_->mutex_, timeout_us);
}

}  // namespace kro::yn
