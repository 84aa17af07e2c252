#include "system/kernel/time.h"

#include "base/result.h"
#include "common_lib/frame/event_flag.h"
#include "common_lib/qam/thread/cond.h"
#include "common_lib/qam/thread/thread.h"
#include "platform/clock_pipe.h"
#include "support/device.h"
#include "support/eventually.h"

namespace {

using KernelTimeTest = DeviceTest;

TEST_F(KernelTimeTest, SettingTheTimeOfDayMovesOnlyTheRealTimeClock) {
  KroKernelTimespec uptime_before, uptime_after;
  EXPECT_EQ(kroKernelClockGettime(5, &uptime_before), 0);
  const KroKernelTimeval time = {1'000'000'000, 900'000};
  const KroKernelTimezone zone = {540, 60};
  EXPECT_EQ(kroKernelSettimeofday(&time, &zone), 0);

  KroKernelTimeval now;
  EXPECT_EQ(kroKernelGettimeofday(&now), 0);
  EXPECT_GE(now.seconds * 1'000'000 + now.microseconds, 1'000'000'000'900'000);
  EXPECT_LT(now.seconds, 1'000'000'100);
  EXPECT_EQ(kroKernelClockGettime(5, &uptime_after), 0);
  EXPECT_LT(uptime_after.seconds - uptime_before.seconds, 100);

  // If a pointer is null, what it stands for isn't changed. If the time is not valid, nothing
  // changes at all.
  const KroKernelTimezone other_zone = {-60, 0};
  for (int32_t microseconds : {-1, 1'000'000}) {
    const KroKernelTimeval no_time = {0, microseconds};
    EXPECT_EQ(kroKernelSettimeofday(&no_time, &other_zone), base::ErrorCode(0x80020016));
  }
  EXPECT_EQ(kroKernelSettimeofday(&time, nullptr), 0);
  KroKernelTimezone zone_now;
  EXPECT_EQ(kroKernelGettimezone(&zone_now), 0);
  EXPECT_EQ(zone_now.minutes_east, 540);
  EXPECT_EQ(zone_now.daylight_saving_minutes, 60);
}

TEST_F(KernelTimeTest, NoTimeIsPassedThatTheClocksCannotHold) {
  const auto now = [] {
    KroKernelTimeval time;
    kroKernelGettimeofday(&time);
    return time.seconds;
  };
  platform::FollowClockPipe();
  for (int i = 0; i < 3; ++i) device_.PassTime(std::chrono::seconds(UINT32_MAX));
  device_.PassTime(std::chrono::seconds(1));
  ASSERT_TRUE(Eventually([&] { return now() > UINT32_MAX; }));
  for (int i = 0; i < 3; ++i) platform::PassTime(std::chrono::seconds(UINT32_MAX));
  EXPECT_GT(now(), UINT32_MAX);
}

TEST_F(KernelTimeTest, RefusesUnknownClocksAndNullPointers) {
  KroKernelTimespec time;
  EXPECT_EQ(kroKernelClockGettime(99, &time), base::ErrorCode(0x80020016));
  EXPECT_EQ(kroKernelClockGettime(0, nullptr), base::ErrorCode(0x8002000e));
  EXPECT_EQ(kroKernelGettimeofday(nullptr), base::ErrorCode(0x8002000e));
}

TEST(KernelWaits, EveryKindEndsWhenTheClockIsMoved) {
  constexpr int32_t kTenMinutesMs = 600'000;
  const std::function<void()> waits[] = {
      [] { kroKernelSleep(kTenMinutesMs / 1000); },
      [] { kroKernelUsleep(kTenMinutesMs * 1000); },
      [] { qam::thread::Sleep(kTenMinutesMs); },
      [] { EXPECT_FALSE(frame::EventFlag().Wait(1, platform::After(std::chrono::minutes(10)))); },
      [] {
        qam::thread::Mutex mutex;
        base::Lock hold(mutex);
        EXPECT_EQ(qam::thread::Cond(mutex).Wait(kTenMinutesMs), 1);
      },
  };
  for (const auto& wait : waits) {
    const std::jthread waiter(wait);
    ASSERT_TRUE(AwaitTimedWait(std::chrono::minutes(9)));
    platform::PassTime(std::chrono::hours(1));
  }
}

}  // namespace
