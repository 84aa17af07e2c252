#include "common_lib/qam/thread/thread.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <utility>

#include "platform/errors.h"

namespace qam::thread {
namespace {

class TestThread : public Thread {
 public:
  explicit TestThread(std::function<void(TestThread&)> work)
      : Thread(767, 4096, "KroTest", nullptr), work_(std::move(work)) {}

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

// The object goes as soon as the owner may let it go, while the thread may still be ending.
TEST(ThreadTest, ShortLivesLeaveNothingBehind) {
  for (int i = 0; i < 500; ++i) {
    auto thread = std::make_unique<TestThread>([](TestThread&) {});
    ASSERT_EQ(thread->Start(), 0);
    thread->Join();
    ASSERT_FALSE(thread->IsAlive());
  }
}

}  // namespace
}  // namespace qam::thread
