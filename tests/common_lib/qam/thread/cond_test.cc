#include "common_lib/qam/thread/cond.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>
#include <vector>

#include "base/mutex.h"
#include "platform/clock.h"
#include "support/eventually.h"

namespace qam::thread {
namespace {

TEST(CondTest, NotificationEndsTheWait) {
  struct Case {
    int32_t ms;
    int waiters;
    int32_t (Cond::*notify)();
  };
  for (const Case& c : {Case{0, 1, &Cond::Notify}, Case{-5, 3, &Cond::NotifyAll},
                        Case{60'000, 1, &Cond::Notify}, Case{60'000, 3, &Cond::NotifyAll}}) {
    Mutex mutex;
    Cond cond(mutex);
    int waiting = 0;
    bool notified = false;
    std::vector<std::thread> waiters;
    for (int i = 0; i < c.waiters; ++i) {
      waiters.emplace_back([&] {
        base::Lock lock(mutex);
        ++waiting;
        while (!notified) EXPECT_EQ(cond.Wait(c.ms), 0);
      });
    }
    while (!notified) {
      std::this_thread::yield();
      base::Lock lock(mutex);
      if (waiting < c.waiters) continue;  // a counted waiter frees the mutex only by waiting
      notified = true;
      EXPECT_EQ((cond.*c.notify)(), 0);
    }
    for (std::thread& waiter : waiters) waiter.join();
  }
}

TEST(CondTest, TimeoutEndsTheWaitWithTheMutexHeld) {
  Mutex mutex;
  Cond cond(mutex);
  std::jthread clock([] {
    EXPECT_TRUE(AwaitTimedWait(std::chrono::minutes(9), std::chrono::minutes(10)));
    platform::PassTime(std::chrono::minutes(10));
  });
  mutex.Lock();
  EXPECT_EQ(cond.Wait(600'000), 1);
  EXPECT_EQ(mutex.Unlock(), 0);
}

}  // namespace
}  // namespace qam::thread
