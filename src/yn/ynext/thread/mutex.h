// A mutex and a condition that are prepared by a call of Init. To lock the mutex, use base::Lock.
// Nothing in this process uses them.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/thread/primitives.h"

namespace kro::yn {

class CAPABILITY("mutex") Mutex : public Object {
 public:
  Mutex() = default;
  ~Mutex() override { Destroy(); }
  Mutex(const Mutex&) = delete;
  Mutex& operator=(const Mutex&) = delete;

  // `attributes` is 0 or KRO_YN_MUTEX_ATTR_RECURSIVE.
  int32_t Init(const char* name, uint32_t attributes);
  int32_t Destroy();
  bool IsInit() const { return initialized_; }

  // Always returns 0. Any failure, such as locking a mutex twice if it isn't recursive, ends the
  // process.
  int32_t Lock() ACQUIRE();
  // Always returns 0. Any failure ends the process.
  int32_t Unlock() RELEASE();

 private:
  friend class Cond;

  KroYnMutex mutex_{};
  bool initialized_ = false;
};

class Cond : public Object {
 public:
  int32_t Init(const char* name, Mutex* mutex);
  void Destroy() { mutex_ = nullptr; }
  bool IsInit() const { return mutex_ != nullptr; }

  // Waits for a signal, for at most `timeout_us` microseconds; 0 means without limit. Returns
  // KRO_YN_ARCH_ERROR_TIMED_OUT if the time runs out.
  //
  // The caller must have locked the mutex exactly once. The wait may end without a signal, so the
  // caller has to check again whether it still has to wait.
  int32_t Wait(uint32_t timeout_us);
  int32_t Signal() { return kroYnCondSignal(&condition_); }
  int32_t SignalAll() { return kroYnCondSignalAll(&condition_); }

 private:
  KroYnCond condition_;
  Mutex* mutex_ = nullptr;
};

}  // namespace kro::yn
