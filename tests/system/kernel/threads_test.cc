#include "system/kernel/threads.h"

#include <gtest/gtest.h>
#include <time.h>

#include <chrono>
#include <functional>
#include <future>
#include <string>
#include <vector>

#include "system/kernel/time.h"

// These tests unlock mutexes of other threads on purpose. The thread sanitizer would report that.
extern "C" const char* __tsan_default_options() { return "report_mutex_bugs=0"; }

namespace {

using std::chrono::microseconds;
using std::chrono::steady_clock;

constexpr int32_t kYes = base::ErrorCode(0x80020001);
constexpr int32_t kNotPermitted = base::ErrorCode(0x80020001);
constexpr int32_t kNoThread = base::ErrorCode(0x80020003);
constexpr int32_t kDeadlock = base::ErrorCode(0x8002000b);
constexpr int32_t kBusy = base::ErrorCode(0x80020010);
constexpr int32_t kInvalid = base::ErrorCode(0x80020016);
constexpr int32_t kTimedOut = base::ErrorCode(0x8002003c);

int32_t InAnotherThread(const std::function<int32_t()>& function) {
  return std::async(std::launch::async, function).get();
}

// Returns the result of `wait`, which must take the whole time that it is given.
int32_t FullWait(const std::function<int32_t(uint32_t timeout_us)>& wait) {
  constexpr uint32_t kTimeout = 20'000;
  const auto start = steady_clock::now();
  const int32_t result = InAnotherThread([&] { return wait(kTimeout); });
  EXPECT_GE(steady_clock::now() - start, microseconds(kTimeout));
  return result;
}

std::string NameOf(pthread_t thread) {
  char name[16];
  pthread_getname_np(thread, name, sizeof(name));
  return name;
}

TEST(KernelThreadsTest, MutexWithoutAttributesChecksItsUse) {
  pthread_mutex_t mutex;
  ASSERT_EQ(kroPthreadMutexInit(&mutex, nullptr, "KroTest"), 0);
  EXPECT_EQ(kroPthreadMutexLock(&mutex), 0);
  EXPECT_EQ(kroPthreadMutexLock(&mutex), kDeadlock);
  EXPECT_EQ(InAnotherThread([&] { return kroPthreadMutexUnlock(&mutex); }), kNotPermitted);
  EXPECT_EQ(InAnotherThread([&] { return kroPthreadMutexTrylock(&mutex); }), kBusy);
  EXPECT_EQ(FullWait([&](uint32_t us) { return kroPthreadMutexTimedlock(&mutex, us); }), kTimedOut);
  EXPECT_EQ(kroPthreadMutexUnlock(&mutex), 0);
  EXPECT_EQ(kroPthreadMutexDestroy(&mutex), 0);
}

TEST(KernelThreadsTest, MutexTypeTwoIsRecursive) {
  pthread_mutexattr_t attributes;
  ASSERT_EQ(kroPthreadMutexattrInit(&attributes), 0);
  EXPECT_EQ(kroPthreadMutexattrSettype(&attributes, 77), kInvalid);
  ASSERT_EQ(kroPthreadMutexattrSettype(&attributes, 2), 0);
  pthread_mutex_t mutex;
  ASSERT_EQ(kroPthreadMutexInit(&mutex, &attributes, nullptr), 0);
  EXPECT_EQ(kroPthreadMutexattrDestroy(&attributes), 0);
  EXPECT_EQ(kroPthreadMutexLock(&mutex), 0);
  EXPECT_EQ(kroPthreadMutexLock(&mutex), 0);
  EXPECT_EQ(kroPthreadMutexUnlock(&mutex), 0);
  EXPECT_EQ(kroPthreadMutexUnlock(&mutex), 0);
}

TEST(KernelThreadsTest, MutexesTakeEveryCeiling) {
  pthread_mutexattr_t attributes;
  pthread_mutex_t mutex;
  int32_t ceiling = 0;
  ASSERT_EQ(kroPthreadMutexattrInit(&attributes), 0);
  ASSERT_EQ(kroPthreadMutexattrSetprotocol(&attributes, PTHREAD_PRIO_PROTECT), 0);
  EXPECT_EQ(kroPthreadMutexattrSetprioceiling(&attributes, 767), 0);
  EXPECT_EQ(kroPthreadMutexattrGetprioceiling(&attributes, &ceiling), 0);
  EXPECT_EQ(ceiling, 99);
  ASSERT_EQ(kroPthreadMutexInit(&mutex, &attributes, nullptr), 0);
  EXPECT_EQ(kroPthreadMutexSetprioceiling(&mutex, -5, &ceiling), 0);
  EXPECT_EQ(ceiling, 99);
  EXPECT_EQ(kroPthreadMutexGetprioceiling(&mutex, &ceiling), 0);
  EXPECT_EQ(ceiling, 1);
}

TEST(KernelThreadsTest, ConditionsKnowTheCoprocessorsClocks) {
  pthread_condattr_t attributes;
  ASSERT_EQ(kroPthreadCondattrInit(&attributes), 0);
  for (const int32_t clock : {platform::kMonotonicClock, platform::kRealTimeClock}) {
    int32_t read = -1;
    EXPECT_EQ(kroPthreadCondattrSetclock(&attributes, clock), 0);
    EXPECT_EQ(kroPthreadCondattrSetclock(&attributes, CLOCK_MONOTONIC), kInvalid);
    EXPECT_EQ(kroPthreadCondattrGetclock(&attributes, &read), 0);
    EXPECT_EQ(read, clock);
  }
}

TEST(KernelThreadsTest, ConditionWaitTimesOut) {
  pthread_mutex_t mutex;
  pthread_cond_t condition;
  ASSERT_EQ(kroPthreadMutexInit(&mutex, nullptr, nullptr), 0);
  ASSERT_EQ(kroPthreadCondInit(&condition, nullptr, "KroTest"), 0);
  EXPECT_EQ(FullWait([&](uint32_t us) {
              kroPthreadMutexLock(&mutex);
              const int32_t result = kroPthreadCondTimedwait(&condition, &mutex, us);
              EXPECT_EQ(kroPthreadMutexUnlock(&mutex), 0);
              return result;
            }),
            kTimedOut);
}

TEST(KernelThreadsTest, ReadersShareALockThatWritersHaveAlone) {
  pthread_rwlock_t lock;
  ASSERT_EQ(kroPthreadRwlockInit(&lock, nullptr, nullptr), 0);
  const auto read = [&](uint32_t us) { return kroPthreadRwlockTimedrdlock(&lock, us); };
  const auto write = [&](uint32_t us) { return kroPthreadRwlockTimedwrlock(&lock, us); };

  EXPECT_EQ(kroPthreadRwlockRdlock(&lock), 0);
  EXPECT_EQ(InAnotherThread([&] { return read(0) + kroPthreadRwlockUnlock(&lock); }), 0);
  EXPECT_EQ(FullWait(write), kTimedOut);
  EXPECT_EQ(kroPthreadRwlockUnlock(&lock), 0);

  EXPECT_EQ(kroPthreadRwlockWrlock(&lock), 0);
  EXPECT_EQ(FullWait(read), kTimedOut);
  EXPECT_EQ(FullWait(write), kTimedOut);
  EXPECT_EQ(InAnotherThread([&] { return kroPthreadRwlockTryrdlock(&lock); }), kBusy);
  EXPECT_EQ(kroPthreadRwlockUnlock(&lock), 0);
  EXPECT_EQ(kroPthreadRwlockDestroy(&lock), 0);
}

TEST(KernelThreadsTest, BarrierSinglesOutOneThread) {
  pthread_barrier_t barrier;
  EXPECT_EQ(kroPthreadBarrierInit(&barrier, nullptr, 0, "KroTest"), kInvalid);
  ASSERT_EQ(kroPthreadBarrierInit(&barrier, nullptr, 3, "KroTest"), 0);
  std::vector<std::future<int32_t>> waits;
  for (int i = 0; i < 3; ++i) {
    waits.push_back(
        std::async(std::launch::async, [&] { return kroPthreadBarrierWait(&barrier); }));
  }
  int32_t sum = 0;
  for (auto& wait : waits) sum += wait.get();
  EXPECT_EQ(sum, -1);
}

TEST(KernelThreadsTest, ThreadFromCreationToItsEnd) {
  pthread_attr_t attributes;
  const sched_param priority{20};
  ASSERT_EQ(kroPthreadAttrInit(&attributes), 0);
  EXPECT_EQ(kroPthreadAttrSetstacksize(&attributes, 4096), 0);
  EXPECT_EQ(kroPthreadAttrSetschedparam(&attributes, &priority), 0);

  struct Named {
    const char* name;
    std::string shown;
  };
  for (const Named& named : {Named{"KroDeviceDiscoveryServiceThread", "KroDeviceDiscov"},
                             Named{nullptr, NameOf(pthread_self())}}) {
    std::promise<void*> result;
    const auto entry = [](void* argument) -> void* {
      kroPthreadExit(static_cast<std::promise<void*>*>(argument)->get_future().get());
    };
    pthread_t thread;
    ASSERT_EQ(kroPthreadCreate(&thread, &attributes, entry, &result, named.name), 0);
    EXPECT_EQ(NameOf(thread), named.shown);
    EXPECT_EQ(kroPthreadEqual(thread, thread), kYes);
    EXPECT_EQ(kroPthreadEqual(thread, kroPthreadSelf()), 0);
    int32_t read_priority;
    EXPECT_EQ(kroPthreadGetprio(thread, &read_priority), 0);
    EXPECT_EQ(kroPthreadSetprio(thread, 767), 0);

    result.set_value(&attributes);
    void* value = nullptr;
    EXPECT_EQ(kroPthreadJoin(thread, &value), 0);
    EXPECT_EQ(value, &attributes);
    EXPECT_EQ(kroPthreadGetprio(thread, &read_priority), kNoThread);
  }
  EXPECT_EQ(kroPthreadAttrDestroy(&attributes), 0);
}

TEST(KernelThreadsTest, EachThreadHasAClockOfItsProcessorTime) {
  clockid_t clock;
  ASSERT_EQ(kroPthreadGetcpuclockid(kroPthreadSelf(), &clock), 0);
  timespec before, after;
  KroKernelTimespec used;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &before);
  EXPECT_EQ(kroKernelClockGettime(clock, &used), 0);
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &after);
  const auto nanoseconds = [](int64_t seconds, int64_t rest) {
    return seconds * 1'000'000'000 + rest;
  };
  EXPECT_GE(nanoseconds(used.seconds, used.nanoseconds),
            nanoseconds(before.tv_sec, before.tv_nsec));
  EXPECT_LE(nanoseconds(used.seconds, used.nanoseconds), nanoseconds(after.tv_sec, after.tv_nsec));
}

TEST(KernelThreadsTest, ConcurrencyIsReadAsAnErrorNumber) {
  EXPECT_EQ(kroPthreadGetconcurrency(), 0);
  EXPECT_EQ(kroPthreadSetconcurrency(11), 0);
  EXPECT_EQ(kroPthreadGetconcurrency(), base::ErrorCode(0x8002000b));
}

TEST(KernelThreadsTest, AffinityIsALowWordOfProcessors) {
  pthread_attr_t attributes;
  ASSERT_EQ(kroPthreadAttrInit(&attributes), 0);
  uint64_t mask = 0;
  EXPECT_EQ(kroPthreadAttrSetaffinity(&attributes, 0x1'8000'0001), 0);
  EXPECT_EQ(kroPthreadAttrGetaffinity(&attributes, &mask), 0);
  EXPECT_EQ(mask, 0x8000'0001u);
  EXPECT_EQ(kroPthreadAttrDestroy(&attributes), 0);

  ASSERT_EQ(kroPthreadGetaffinity(kroPthreadSelf(), &mask), 0);
  if (mask == 0) GTEST_SKIP() << "none of the first 32 processors is for this process";
  const uint64_t one = mask & -mask;
  EXPECT_EQ(kroPthreadSetaffinity(kroPthreadSelf(), one | uint64_t{1} << 32), 0);
  EXPECT_EQ(kroPthreadGetaffinity(kroPthreadSelf(), &mask), 0);
  EXPECT_EQ(mask, one);
}

}  // namespace
