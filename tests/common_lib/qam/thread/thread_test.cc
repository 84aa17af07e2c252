#include "common_lib/qam/thread/thread.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <functional>
#include <memory>
#include <utility>

#include "platform/errors.h"

namespace qam::thread {
namespace {

class TestThread : public Thread {
 public:
  explicit TestThread(std::function<void(TestThread&)> work, uint32_t stack_size = 4096)
      : Thread(767, stack_size, "KroTest", nullptr), work_(std::move(work)) {}

 private:
  void Run() override { work_(*this); }

  const std::function<void(TestThread&)> work_;
};

TEST(ThreadTest, RunsOnceUntilCancelled) {
  TestThread thread([](TestThread& self) {
    EXPECT_EQ(self.GetID(), pthread_self());
    while (!self.IsCanceled()) Sleep(1);
  });
  EXPECT_FALSE(thread.IsAlive());
  EXPECT_EQ(thread.Start(), 0);
  EXPECT_TRUE(thread.IsAlive());
  EXPECT_EQ(thread.Start(), kErrorAlreadyStarted);
  EXPECT_EQ(thread.ChangePriority(20), 0);

  thread.Cancel();
  thread.Join();
  EXPECT_FALSE(thread.IsAlive());
  EXPECT_EQ(thread.Start(), kErrorAlreadyStarted);
  EXPECT_EQ(thread.ChangePriority(20), platform::kNoProcess);
  thread.Join();
}

TEST(ThreadTest, JoinWithoutStartReturns) {
  TestThread thread([](TestThread&) {});
  thread.Join();
}

// Each object is destroyed directly after Join, at the earliest moment that is allowed.
TEST(ThreadTest, ShortLivesLeaveNothingBehind) {
  for (int i = 0; i < 500; ++i) {
    auto thread = std::make_unique<TestThread>([](TestThread&) {});
    ASSERT_EQ(thread->Start(), 0);
    thread->Join();
    ASSERT_FALSE(thread->IsAlive());
  }
}

TEST(ThreadTest, HasItsName) {
  char name[16] = {};
  TestThread thread([&](TestThread&) { pthread_getname_np(pthread_self(), name, sizeof name); });
  ASSERT_EQ(thread.Start(), 0);
  thread.Join();
  EXPECT_STREQ(name, "KroTest");
}

TEST(ThreadTest, AFailedStartStaysFailed) {
  TestThread thread([](TestThread&) { ADD_FAILURE() << "it runs"; }, UINT32_MAX);
#if defined(__clang__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the sanitizers need memory of their own to start a thread";
#endif
  rlimit limit;
  ASSERT_EQ(getrlimit(RLIMIT_AS, &limit), 0);
  const rlimit no_room_for_a_stack = {0, limit.rlim_max};
  setrlimit(RLIMIT_AS, &no_room_for_a_stack);
  const int32_t error = thread.Start();
  setrlimit(RLIMIT_AS, &limit);
  ASSERT_GT(error, 0);
  EXPECT_EQ(thread.Start(), error);
  EXPECT_FALSE(thread.IsAlive());
}

}  // namespace
}  // namespace qam::thread
