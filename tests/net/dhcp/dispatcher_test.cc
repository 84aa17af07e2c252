// Timers, and the thread that runs them.
#include "net/dhcp/dispatcher.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <memory>
#include <string>

#include "net/dhcp/timer.h"
#include "net/libnet/library.h"
#include "platform/clock.h"
#include "support/device.h"
#include "support/eventually.h"

namespace net::dhcp {
namespace {

using namespace std::chrono_literals;

class TimerTest : public DeviceTest {
 protected:
  void Arm(Timer& timer, std::chrono::milliseconds delay, char name) {
    timer.dhcp_timeout(delay, [this, name] { fired_ += name; });
  }

  int wakes_ = 0;
  TimerList list_{[this] { ++wakes_; }};
  std::string fired_;
};

TEST_F(TimerTest, TimersFireInTheOrderOfTheirTimes) {
  Timer a(list_), b(list_), c(list_), d(list_);
  EXPECT_EQ(list_.dhcp_timeprocess(), platform::kNever);
  Arm(a, 20min, 'a');
  Arm(b, 20min, 'b');
  Arm(c, 10min, 'c');
  Arm(d, 15min, 'd');
  EXPECT_EQ(wakes_, 2);
  EXPECT_GT(list_.dhcp_timeprocess(), platform::After(9min));
  EXPECT_LE(list_.dhcp_timeprocess(), platform::After(10min));

  Arm(c, 2000h, 'C');
  d.dhcp_timecan();
  d.dhcp_timecan();
  {
    Timer gone(list_);
    Arm(gone, 1min, 'g');
  }
  platform::PassTime(20min);
  EXPECT_GT(list_.dhcp_timeprocess(), platform::After(1999h));
  EXPECT_EQ(fired_, "ab");
  EXPECT_FALSE(a.armed());
  EXPECT_TRUE(c.armed());
}

TEST_F(TimerTest, AnActionMayArmCancelAndDestroyTimers) {
  auto first = std::make_unique<Timer>(list_);
  Timer second(list_), third(list_);
  first->dhcp_timeout(0ms, [&] {
    first.reset();
    second.dhcp_timecan();
  });
  Arm(second, 0ms, '2');
  third.dhcp_timeout(0ms, [&] { Arm(third, 0ms, '3'); });
  EXPECT_EQ(list_.dhcp_timeprocess(), platform::kNever);
  EXPECT_EQ(fired_, "3");
}

using DispatcherTest = DeviceTest;

TEST_F(DispatcherTest, ATimerFromAnotherThreadWakesItAtOnce) {
  ASSERT_EQ(kroNetInit(), 0);
  KroNetSync lock(1);
  Dispatcher dispatcher(lock, [](int32_t) {});
  Timer timer(dispatcher.timers());
  ASSERT_EQ(dispatcher.Start("test", {}), 0);
  // It would take half a minute if the thread paused after each wake-up, as it does after a
  // failure.
  const auto deadline = std::chrono::steady_clock::now() + 15s;
  for (int i = 0; i < 30; ++i) {
    std::promise<void> fired;
    const std::future<void> wait = fired.get_future();
    {
      base::Lock hold(lock);
      timer.dhcp_timeout(2ms, [&] { fired.set_value(); });
    }
    const std::future_status status = wait.wait_until(deadline);
    base::Lock hold(lock);
    timer.dhcp_timecan();
    ASSERT_EQ(status, std::future_status::ready);
  }
  dispatcher.Stop();
}

TEST_F(DispatcherTest, MovedTimeEndsItsWait) {
  ASSERT_EQ(kroNetInit(), 0);
  KroNetSync lock(1);
  Dispatcher dispatcher(lock, [](int32_t) {});
  Timer timer(dispatcher.timers());
  std::atomic<bool> fired = false;
  timer.dhcp_timeout(24h, [&] { fired = true; });
  ASSERT_EQ(dispatcher.Start("test", {}), 0);
  ASSERT_TRUE(AwaitTimedWait(23h));
  platform::PassTime(23h);
  EXPECT_TRUE(AwaitTimedWait(30min, 1h));
  EXPECT_FALSE(fired);
  platform::PassTime(1h);
  EXPECT_TRUE(Eventually([&] { return fired.load(); }));
  dispatcher.Stop();
}

}  // namespace
}  // namespace net::dhcp
