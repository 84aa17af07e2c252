// A mutex that is made and ended by calls, and a condition on it. Hold the mutex with base::Lock.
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

  // 0: a failure, such as a second lock of a mutex that is not recursive, ends the process.
  int32_t Lock() ACQUIRE();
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

  // The caller holds the mutex, once, and tests what it waits for afterwards. 0 waits without
  // limit; else KRO_YN_ARCH_ERROR_TIMED_OUT when the time has run out.
  int32_t Wait(uint32_t timeout_us);
  int32_t Signal() { return kroYnCondSignal(&condition_); }
  int32_t SignalAll() { return kroYnCondSignalAll(&condition_); }

 private:
  KroYnCond condition_;
  Mutex* mutex_ = nullptr;
};

}  // namespace kro::yn
