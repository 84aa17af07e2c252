#include "platform/thread.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <functional>
#include <future>
#include <memory>
#include <string>

#include "support/system_calls.h"

namespace {

std::atomic<int64_t> seconds_behind{0};

}  // namespace

// Replaces the C library's function in this whole program. It can make the wall clock show an
// earlier time than the kernel's. That is what a wait sees if somebody sets the clock forward right
// after it has begun.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
#ifdef SYS_clock_gettime64
  const long result = syscall(SYS_clock_gettime64, clock, time);
#else
  const long result = syscall(SYS_clock_gettime, clock, time);
#endif
  if (clock == CLOCK_REALTIME) time->tv_sec -= seconds_behind;
  return static_cast<int>(result);
}

// One test unlocks another thread's mutex on purpose, which the thread sanitizer would report.
extern "C" const char* __tsan_default_options() { return "report_mutex_bugs=0"; }

namespace platform {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

int32_t InAnotherThread(const std::function<int32_t()>& function) {
  return std::async(std::launch::async, function).get();
}

TEST(MutexTest, TypesAreTheCoprocessors) {
  struct Case {
    int32_t type, second_lock;
  };
  for (const Case& c : {Case{kErrorCheckMutex, kDeadlock}, Case{kRecursiveMutex, 0}}) {
    SCOPED_TRACE(c.type);
    pthread_mutexattr_t attributes;
    ASSERT_EQ(InitMutexAttributes(&attributes), 0);
    ASSERT_EQ(SetMutexType(&attributes, c.type), 0);
    int32_t type = 0;
    EXPECT_EQ(GetMutexType(&attributes, &type), 0);
    EXPECT_EQ(type, c.type);

    pthread_mutex_t mutex;
    ASSERT_EQ(InitMutex(&mutex, &attributes), 0);
    EXPECT_EQ(pthread_mutex_lock(&mutex), 0);
    EXPECT_EQ(ThreadResult(pthread_mutex_lock(&mutex)), c.second_lock);
    if (c.second_lock == 0) pthread_mutex_unlock(&mutex);
    EXPECT_EQ(pthread_mutex_unlock(&mutex), 0);
    EXPECT_EQ(pthread_mutex_destroy(&mutex), 0);
  }
}

TEST(MutexTest, DefaultsAreErrorChecking) {
  pthread_mutexattr_t attributes;
  ASSERT_EQ(InitMutexAttributes(&attributes), 0);
  EXPECT_EQ(SetMutexType(&attributes, 0), kInvalid);
  int32_t type = 0;
  EXPECT_EQ(GetMutexType(&attributes, &type), 0);
  EXPECT_EQ(type, kErrorCheckMutex);

  pthread_mutex_t mutex;
  ASSERT_EQ(InitMutex(&mutex, nullptr), 0);
  EXPECT_EQ(pthread_mutex_lock(&mutex), 0);
  EXPECT_EQ(ThreadResult(pthread_mutex_lock(&mutex)), kDeadlock);
  EXPECT_EQ(InAnotherThread([&] { return ThreadResult(pthread_mutex_unlock(&mutex)); }),
            kNotPermitted);
  EXPECT_EQ(pthread_mutex_unlock(&mutex), 0);
}

// Each wait must last its whole time. A wait that follows the wall clock would end at once.
TEST(TimeoutTest, SettingTheClockDoesNotEndAWait) {
  pthread_mutex_t free_mutex, held_mutex;
  InitMutex(&free_mutex, nullptr);
  InitMutex(&held_mutex, nullptr);
  pthread_cond_t condition = PTHREAD_COND_INITIALIZER;
  pthread_rwlock_t held_lock = PTHREAD_RWLOCK_INITIALIZER;
  pthread_mutex_lock(&held_mutex);
  pthread_rwlock_wrlock(&held_lock);

  const milliseconds timeout(30);
  const auto expect_full_wait = [&](const char* name, const std::function<int32_t()>& wait) {
    SCOPED_TRACE(name);
    const auto start = steady_clock::now();
    EXPECT_EQ(InAnotherThread(wait), kTimedOut);
    EXPECT_GE(steady_clock::now() - start, timeout);
  };
  // Under the thread sanitizer these time-outs do follow the wall clock (thread.cc).
#ifndef __SANITIZE_THREAD__
  seconds_behind = 3600;
#endif
  expect_full_wait("mutex", [&] { return TimedLock(&held_mutex, timeout); });
  expect_full_wait("read lock", [&] { return TimedReadLock(&held_lock, timeout); });
  expect_full_wait("write lock", [&] { return TimedWriteLock(&held_lock, timeout); });
  seconds_behind = 3600;
  expect_full_wait("condition", [&] {
    pthread_mutex_lock(&free_mutex);
    const int32_t result = TimedWait(&condition, &free_mutex, timeout);
    pthread_mutex_unlock(&free_mutex);
    return result;
  });
  seconds_behind = 0;
  pthread_rwlock_unlock(&held_lock);
  pthread_mutex_unlock(&held_mutex);
}

TEST(ThreadTest, StartsThoughTheSystemRefusesItOnce) {
  int calls = 0;
  bool ran = false;
  const auto refuse_once = [&](const SystemCall&) { return ++calls == 1 ? EAGAIN : 0; };
  InterceptCalls({SYS_clone, SYS_clone3}, refuse_once, [&] {
    const auto run = [](void* told) -> void* {
      *static_cast<bool*>(told) = true;
      return nullptr;
    };
    pthread_t thread;
    ASSERT_EQ(CreateThread(&thread, nullptr, run, &ran), 0);
    pthread_join(thread, nullptr);
  });
  EXPECT_EQ(calls, 2);
  EXPECT_TRUE(ran);
}

TEST(ThreadTest, TinyStackAndForeignPriorityWillDo) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  EXPECT_EQ(SetStackSize(&attributes, 1000), 0);
  for (int32_t priority : {20, 767, -5}) EXPECT_EQ(SetPriority(&attributes, priority), 0);

  const auto print = [](void* length) -> void* {
    char text[128 * 1024];
    *static_cast<int*>(length) = std::snprintf(text, sizeof(text), "%100000.3f", 1e300);
    return nullptr;
  };
  int length = 0;
  pthread_t thread;
  ASSERT_EQ(CreateThread(&thread, &attributes, print, &length), 0);
  pthread_join(thread, nullptr);
  EXPECT_EQ(length, 100000);
  pthread_attr_destroy(&attributes);
}

TEST(ThreadTest, FailedCreationLeavesTheHandle) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  SetStackSize(&attributes, SIZE_MAX / 8 * 7);
  pthread_t thread = 42;
  EXPECT_EQ(CreateThread(
                &thread, &attributes, [](void* p) { return p; }, nullptr),
            kWouldBlock);
  EXPECT_EQ(thread, pthread_t{42});
}

// Ends when `argument`, a std::promise<void>, is set.
void* WaitForPromise(void* argument) {
  static_cast<std::promise<void>*>(argument)->get_future().wait();
  return nullptr;
}

// Each thread is detached, and at its end frees the record that contains its handle.
TEST(ThreadTest, HandleAndNameAreSetBeforeTheWorkBegins) {
  struct Record {
    pthread_t thread;
    std::promise<std::string> name;
  };
  const auto work = [](void* argument) -> void* {
    const std::unique_ptr<Record> record(static_cast<Record*>(argument));
    char name[16] = "";
    pthread_getname_np(record->thread, name, sizeof(name));
    record->name.set_value(name);
    return nullptr;
  };
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
  for (int i = 0; i < 100; ++i) {
    auto* record = new Record;
    std::future<std::string> name = record->name.get_future();
    ASSERT_EQ(CreateThread(&record->thread, &attributes, work, record, "KroDeviceDiscovery"), 0);
    ASSERT_EQ(name.get(), "KroDeviceDiscov");
  }
}

// The C library keeps the memory that a handle points to on the thread's stack. The stack is so
// large that it is given back to the system as soon as the thread is joined.
TEST(ThreadTest, JoinedThreadIsNoProcess) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  SetStackSize(&attributes, 256 << 20);
  const auto return_at_once = [](void* p) { return p; };
  const auto exit_at_once = [](void* p) -> void* { pthread_exit(p); };
  for (void* (*entry)(void*) : {+return_at_once, +exit_at_once, WaitForPromise}) {
    std::promise<void> end;
    pthread_t thread;
    int32_t priority = -1;
    ASSERT_EQ(CreateThread(&thread, &attributes, entry, &end), 0);
    if (entry == WaitForPromise) {
      EXPECT_EQ(GetThreadPriority(thread, &priority), 0);
      EXPECT_EQ(priority, 0);
      EXPECT_EQ(SetThreadPriority(thread, 767), 0);
      end.set_value();
    }
    pthread_join(thread, nullptr);
    EXPECT_EQ(GetThreadPriority(thread, &priority), kNoProcess);
    EXPECT_EQ(SetThreadPriority(thread, 767), kNoProcess);
    EXPECT_EQ(SetThreadName(thread, "late"), kNoProcess);
  }
}

TEST(ThreadTest, KnowsWhatIsLeftOfItsOwnStack) {
  static constexpr size_t kSize = 4 << 20;
  EXPECT_GT(StackLeft(), 100'000u);
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  SetStackSize(&attributes, kSize);
  const auto measure = [](void*) -> void* {
    const size_t at_start = StackLeft();
    EXPECT_LT(at_start, kSize);
    EXPECT_GT(at_start, kSize / 2);
    static_cast<volatile char*>(alloca(100'000))[0] = 1;
    EXPECT_NEAR(at_start - StackLeft(), 100'000, 1000);
    return nullptr;
  };
  pthread_t thread;
  ASSERT_EQ(CreateThread(&thread, &attributes, measure, nullptr), 0);
  pthread_join(thread, nullptr);
}

}  // namespace
}  // namespace platform
