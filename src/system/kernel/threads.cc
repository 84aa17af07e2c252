#include "system/kernel/threads.h"

#include <unistd.h>

#include <chrono>

namespace {

using std::chrono::microseconds;

constexpr int kProcessors = 32;

cpu_set_t ProcessorSet(uint64_t mask) {
  cpu_set_t processors;
  CPU_ZERO(&processors);
  for (int i = 0; i < kProcessors; ++i) {
    if (mask >> i & 1) CPU_SET(i, &processors);
  }
  return processors;
}

uint64_t MaskOf(const cpu_set_t& processors) {
  uint64_t mask = 0;
  for (int i = 0; i < kProcessors; ++i) {
    if (CPU_ISSET(i, &processors)) mask |= uint64_t{1} << i;
  }
  return mask;
}

}  // namespace

int32_t kroPthreadCreate(pthread_t* thread, const pthread_attr_t* attributes, void* (*entry)(void*),
                         void* argument, const char* name) {
  return kroKernelError(platform::CreateThread(thread, attributes, entry, argument, name));
}

void kroPthreadExit(void* value) { pthread_exit(value); }
pthread_t kroPthreadSelf() { return pthread_self(); }
void kroPthreadTestcancel() { pthread_testcancel(); }
int32_t kroPthreadYield() { return sched_yield(); }
int32_t kroPthreadGetthreadid() { return gettid(); }

void kroPthreadSetName(pthread_t thread, const char* name) {
  platform::SetThreadName(thread, name);
}

int32_t kroPthreadGetconcurrency() { return kroKernelError(pthread_getconcurrency()); }

int32_t kroPthreadGetprio(pthread_t thread, int32_t* priority) {
  return kroKernelError(platform::GetThreadPriority(thread, priority));
}

int32_t kroPthreadSetprio(pthread_t thread, int32_t priority) {
  return kroKernelError(platform::SetThreadPriority(thread, priority));
}

int32_t kroPthreadSetschedparam(pthread_t thread, int32_t policy, const sched_param* parameters) {
  const sched_param nearest{platform::NearestPriority(policy, parameters->sched_priority)};
  return kernel::kMapped<pthread_setschedparam>(thread, policy, &nearest);
}

int32_t kroPthreadGetaffinity(pthread_t thread, uint64_t* mask) {
  cpu_set_t processors;
  const int32_t result =
      kernel::kMapped<pthread_getaffinity_np>(thread, sizeof(processors), &processors);
  if (result == 0) *mask = MaskOf(processors);
  return result;
}

int32_t kroPthreadSetaffinity(pthread_t thread, uint64_t mask) {
  const cpu_set_t processors = ProcessorSet(mask);
  return kernel::kMapped<pthread_setaffinity_np>(thread, sizeof(processors), &processors);
}

int32_t kroPthreadAttrSetstacksize(pthread_attr_t* attributes, size_t size) {
  return kroKernelError(platform::SetStackSize(attributes, size));
}

int32_t kroPthreadAttrSetschedparam(pthread_attr_t* attributes, const sched_param* parameters) {
  return kroKernelError(platform::SetPriority(attributes, parameters->sched_priority));
}

int32_t kroPthreadAttrSetaffinity(pthread_attr_t* attributes, uint64_t mask) {
  const cpu_set_t processors = ProcessorSet(mask);
  return kernel::kMapped<pthread_attr_setaffinity_np>(attributes, sizeof(processors), &processors);
}

int32_t kroPthreadAttrGetaffinity(const pthread_attr_t* attributes, uint64_t* mask) {
  cpu_set_t processors;
  const int32_t result =
      kernel::kMapped<pthread_attr_getaffinity_np>(attributes, sizeof(processors), &processors);
  if (result == 0) *mask = MaskOf(processors);
  return result;
}

void* kroPthreadGetspecific(pthread_key_t key) { return pthread_getspecific(key); }

int32_t kroPthreadMutexattrInit(pthread_mutexattr_t* attributes) {
  return kroKernelError(platform::InitMutexAttributes(attributes));
}

int32_t kroPthreadMutexattrSettype(pthread_mutexattr_t* attributes, int32_t type) {
  return kroKernelError(platform::SetMutexType(attributes, type));
}

int32_t kroPthreadMutexattrGettype(const pthread_mutexattr_t* attributes, int32_t* type) {
  return kroKernelError(platform::GetMutexType(attributes, type));
}

int32_t kroPthreadMutexattrSetprioceiling(pthread_mutexattr_t* attributes, int32_t priority) {
  return kernel::kMapped<pthread_mutexattr_setprioceiling>(
      attributes, platform::NearestPriority(SCHED_FIFO, priority));
}

int32_t kroPthreadMutexInit(pthread_mutex_t* mutex, const pthread_mutexattr_t* attributes,
                            const char*) {
  return kroKernelError(platform::InitMutex(mutex, attributes));
}

int32_t kroPthreadMutexTimedlock(pthread_mutex_t* mutex, uint32_t timeout_us) {
  return kroKernelError(platform::TimedLock(mutex, microseconds(timeout_us)));
}

int32_t kroPthreadMutexSetprioceiling(pthread_mutex_t* mutex, int32_t priority,
                                      int32_t* old_priority) {
  return kernel::kMapped<pthread_mutex_setprioceiling>(
      mutex, platform::NearestPriority(SCHED_FIFO, priority), old_priority);
}

int32_t kroPthreadCondattrSetclock(pthread_condattr_t* attributes, int32_t clock_id) {
  return kroKernelError(platform::SetConditionClock(attributes, clock_id));
}

int32_t kroPthreadCondattrGetclock(const pthread_condattr_t* attributes, int32_t* clock_id) {
  return kroKernelError(platform::GetConditionClock(attributes, clock_id));
}

int32_t kroPthreadCondInit(pthread_cond_t* condition, const pthread_condattr_t* attributes,
                           const char*) {
  return kernel::kMapped<pthread_cond_init>(condition, attributes);
}

int32_t kroPthreadCondTimedwait(pthread_cond_t* condition, pthread_mutex_t* mutex,
                                uint32_t timeout_us) {
  return kroKernelError(platform::TimedWait(condition, mutex, microseconds(timeout_us)));
}

int32_t kroPthreadRwlockInit(pthread_rwlock_t* lock, const pthread_rwlockattr_t* attributes,
                             const char*) {
  return kernel::kMapped<pthread_rwlock_init>(lock, attributes);
}

int32_t kroPthreadRwlockTimedrdlock(pthread_rwlock_t* lock, uint32_t timeout_us) {
  return kroKernelError(platform::TimedReadLock(lock, microseconds(timeout_us)));
}

int32_t kroPthreadRwlockTimedwrlock(pthread_rwlock_t* lock, uint32_t timeout_us) {
  return kroKernelError(platform::TimedWriteLock(lock, microseconds(timeout_us)));
}

int32_t kroPthreadBarrierInit(pthread_barrier_t* barrier, const pthread_barrierattr_t* attributes,
                              uint32_t count, const char*) {
  return kernel::kMapped<pthread_barrier_init>(barrier, attributes, count);
}

int32_t kroPthreadBarrierWait(pthread_barrier_t* barrier) {
  const int result = pthread_barrier_wait(barrier);
  if (result == PTHREAD_BARRIER_SERIAL_THREAD) return result;
  return kroKernelError(platform::ThreadResult(result));
}
