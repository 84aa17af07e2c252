#include "common_lib/qam/thread/mutex.h"

#include <gtest/gtest.h>

#include <functional>
#include <future>

#include "platform/errors.h"

// These tests unlock mutexes of other threads on purpose. The thread sanitizer would report that.
extern "C" const char* __tsan_default_options() { return "report_mutex_bugs=0"; }

namespace qam::thread {
namespace {

// With these three functions the tests can misuse a mutex. clang's check of locks would refuse to
// compile the direct calls.
int32_t Lock(auto& mutex) NO_THREAD_SAFETY_ANALYSIS { return mutex.Lock(); }
int32_t Unlock(auto& mutex) NO_THREAD_SAFETY_ANALYSIS { return mutex.Unlock(); }
int32_t TryLock(auto& mutex) NO_THREAD_SAFETY_ANALYSIS { return mutex.TryLock(); }

int32_t InAnotherThread(const std::function<int32_t()>& function) {
  return std::async(std::launch::async, function).get();
}

TEST(MutexTest, SecondLockFailsAndTakesNothing) {
  Mutex mutex;
  EXPECT_EQ(Lock(mutex), 0);
  EXPECT_EQ(Lock(mutex), platform::kDeadlock);
  EXPECT_EQ(TryLock(mutex), 1);
  EXPECT_EQ(Unlock(mutex), 0);
  EXPECT_EQ(Unlock(mutex), platform::kNotPermitted);
}

TEST(MutexTest, RecursiveLockIsGivenBackAsOftenAsTaken) {
  RMutex mutex;
  EXPECT_EQ(Lock(mutex), 0);
  EXPECT_EQ(Lock(mutex), 0);
  EXPECT_EQ(TryLock(mutex), 0);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(InAnotherThread([&] { return TryLock(mutex); }), 1);
    EXPECT_EQ(Unlock(mutex), 0);
  }
  EXPECT_EQ(Unlock(mutex), platform::kNotPermitted);
}

template <typename M>
class AnyMutexTest : public testing::Test {};
using MutexTypes = testing::Types<Mutex, RMutex>;
TYPED_TEST_SUITE(AnyMutexTest, MutexTypes);

TYPED_TEST(AnyMutexTest, BelongsToOneThread) {
  TypeParam mutex;
  EXPECT_EQ(TryLock(mutex), 0);
  EXPECT_EQ(InAnotherThread([&] { return TryLock(mutex); }), 1);
  EXPECT_EQ(InAnotherThread([&] { return Unlock(mutex); }), platform::kNotPermitted);
  EXPECT_EQ(Unlock(mutex), 0);
  EXPECT_EQ(InAnotherThread([&] { return TryLock(mutex) + Unlock(mutex); }), 0);
}

}  // namespace
}  // namespace qam::thread
