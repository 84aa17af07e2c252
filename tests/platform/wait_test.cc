#include "platform/wait.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>

#include "platform/named_thread.h"
#include "support/eventually.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

TEST(Wait, MovedTimeEndsAWaitOnlyWhenItIsUp) {
  const Deadline start = Now();
  Deadline end;
  Thread long_sleeper;
  long_sleeper.Start("long sleeper", [&] {
    Sleep(10min);
    end = Now();
  });
  Thread short_sleeper;
  short_sleeper.Start("short sleeper", [] { Sleep(5min); });
  ASSERT_TRUE(AwaitTimedWait(9min) && AwaitTimedWait(4min, 5min));
  PassTime(5min);
  short_sleeper.Join();
  ASSERT_TRUE(AwaitTimedWait(4min, 5min));
  PassTime(5min);
  long_sleeper.Join();
  EXPECT_GE(end - start, 10min);
  EXPECT_TRUE(PendingDeadlines().empty());
}

TEST(Wait, NoNotificationIsLostWhileTimeIsMoved) {
  base::Mutex mutex;
  Condition changed;
  int turn = 0;
  const auto play = [&](int side) {
    base::Lock hold(mutex);
    for (int round = 0; round < 2000; ++round) {
      EXPECT_TRUE(changed.WaitUntil(mutex, After(24h), [&] { return turn % 2 == side; }));
      ++turn;
      changed.NotifyOne();
      PassTime(1s);
    }
  };
  Thread other;
  other.Start("other", [&] { play(1); });
  play(0);
}

TEST(Wait, NoTimeWraps) {
  EXPECT_EQ(After(std::chrono::seconds::max()), kNever);
  EXPECT_EQ(After(std::chrono::duration<uint64_t, std::micro>(UINT64_MAX)), kNever);
  const Deadline before = Now();
  const Deadline deadline = After(std::chrono::hours::min());
  EXPECT_TRUE(before <= deadline && deadline <= Now());
}

TEST(NamedThread, StartsAgainAfterAJoinAndMayEndItsOwnObject) {
  auto thread = std::make_unique<Thread>();
  ASSERT_EQ(thread->Start("first", [&] { EXPECT_TRUE(thread->IsCurrent()); }), 0);
  EXPECT_FALSE(thread->IsCurrent());
  EXPECT_NE(thread->Start("too early", [] {}), 0);
  thread->Join();

  std::atomic<bool> ended = false;
  Thread& second = *thread;
  const auto end_itself = [&] {
    thread.reset();
    ended = true;
  };
  ASSERT_EQ(second.Start("second", end_itself), 0);
  EXPECT_TRUE(Eventually([&] { return ended.load(); }));
}

}  // namespace
}  // namespace platform
