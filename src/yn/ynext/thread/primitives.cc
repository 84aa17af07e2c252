/*
 * Implements mutexes, conditions and threads on top of the kernel's pthread-style calls and the
 * platform's condition. A wait without a limit is a timed wait of 0, which DeadlineOf turns into a
 * deadline that never comes. Attribute objects exist just for the call that creates the mutex or
 * thread.
 */
#include "yn/ynext/thread/primitives.h"

#include <chrono>

#include "base/scope_exit.h"

namespace {

// Gives a KroYnMutex the form that a condition expects, and stores the first failure.
class CAPABILITY("mutex") HeldMutex {
 public:
  explicit HeldMutex(KroYnMutex* mutex) : mutex_(mutex) {}
  void Lock() ACQUIRE() { Note(kroYnMutexLock(mutex_)); }
  void Unlock() RELEASE() { Note(kroYnMutexUnlock(mutex_)); }
  int32_t result() const { return result_; }

 private:
  // Keeps the first failure. A wait unlocks the mutex and later locks it again, so a failed unlock
  // must not be hidden by the result of the lock that follows.
  void Note(int32_t result) {
    if (result_ == 0) result_ = result;
  }

  KroYnMutex* const mutex_;
  int32_t result_ = 0;
};

}  // namespace

platform::Deadline kro::yn::DeadlineOf(uint32_t timeout_us) {
  if (timeout_us == 0) return platform::kNever;
  return platform::After(std::chrono::microseconds(timeout_us));
}

int32_t kroYnMutexInit(KroYnMutex* mutex, const char* name, uint32_t attributes) {
  pthread_mutexattr_t kind;
  int32_t result = kroPthreadMutexattrInit(&kind);
  if (result < 0) return result;
  // Covers every return from here on. The return above comes first because a failed init leaves
  // nothing to release.
  const base::ScopeExit release([&] { kroPthreadMutexattrDestroy(&kind); });
  if (attributes & KRO_YN_MUTEX_ATTR_RECURSIVE) {
    result = kroPthreadMutexattrSettype(&kind, platform::kRecursiveMutex);
  }
  return result < 0 ? result : kroPthreadMutexInit(mutex, &kind, name);
}

int32_t kroYnCondWait(KroYnCond* condition, KroYnMutex* mutex) {
  return kroYnCondTimedwait(condition, mutex, 0);
}

// The compiler's thread-safety check doesn't know that the caller holds the mutex.
int32_t kroYnCondTimedwait(KroYnCond* condition, KroYnMutex* mutex,
                           uint32_t timeout_us) NO_THREAD_SAFETY_ANALYSIS {
  HeldMutex held(mutex);
  const bool signalled = condition->WaitUntil(held, kro::yn::DeadlineOf(timeout_us));
  // A mutex failure takes precedence over the outcome of the wait, because after one the caller
  // can't rely on holding the mutex.
  if (held.result() < 0) return held.result();
  return signalled ? 0 : KRO_YN_ARCH_ERROR_TIMED_OUT;
}

int32_t kroYnCondSignal(KroYnCond* condition) {
  condition->NotifyOne();
  return 0;
}

int32_t kroYnCondSignalAll(KroYnCond* condition) {
  condition->NotifyAll();
  return 0;
}

int32_t kroYnCreateThread(KroYnThread* thread, void* (*entry)(void*), void* argument,
                          int32_t priority, uint32_t stack_size, uint64_t affinity,
                          const char* name) {
  pthread_attr_t attributes;
  int32_t result = kroPthreadAttrInit(&attributes);
  if (result < 0) return result;
  const base::ScopeExit release([&] { kroPthreadAttrDestroy(&attributes); });
  const sched_param scheduling{priority};
  result = kroPthreadAttrSetstacksize(&attributes, stack_size);
  // Each setting is tried only if the one before returned 0, so the first error reaches the return
  // below. With priority 0 and affinity 0, just the stack size is set.
  if (result == 0 && priority != 0) result = kroPthreadAttrSetschedparam(&attributes, &scheduling);
  if (result == 0 && affinity != 0) result = kroPthreadAttrSetaffinity(&attributes, affinity);
  return result < 0 ? result : kroPthreadCreate(thread, &attributes, entry, argument, name);
}

int32_t kroYnThreadGetId(int32_t* id) {
  if (id == nullptr) return KRO_YN_ARCH_ERROR_INVALID_ARGUMENT;
  *id = kroPthreadGetthreadid();
  return 0;
}
