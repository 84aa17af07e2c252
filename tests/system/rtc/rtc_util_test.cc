/*
 * Tests how the time zone and daylight saving in the registry reach the kernel's zone. Most tests
 * write settings, start the registry, set the clock and call kroRtcUtilUpdateConf, then read back
 * what the kernel holds. The rules of daylight saving are compared with those of the C library
 * over six years, and special cases with fixed dates. The last tests cover setting the clock from
 * local time, calls from several threads and the thread that does the updates by itself.
 */
#include "system/rtc/rtc_util.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <time.h>

#include <thread>

#include "platform/clock.h"
#include "platform/errors.h"
#include "support/device_settings.h"
#include "support/eventually.h"
#include "system/kernel/error.h"
#include "system/regmgr/regmgr.h"
#include "system/rtc/dates.h"

namespace {

using Offsets = std::pair<int32_t, int32_t>;  // of the zone and of daylight saving

class TimeZoneTest : public DeviceTest {
 protected:
  void UseSettings(const std::string& text) {
    WriteSettings(device_, text);
    kroRegMgrModuleStart();
  }
  void UseZone(int32_t zone) {
    UseSettings("TimeZone = " + std::to_string(zone) + "\nDaylightSaving = 1\n");
  }
};

// Both offsets are in minutes, and the first leaves daylight saving out: -540 and 60 together mean
// eight hours behind UTC.
Offsets KernelZone() {
  Offsets offsets;
  EXPECT_EQ(sys_time_get_timezone(&offsets.first, &offsets.second), 0);
  return offsets;
}

// Sets the clock to a time in UTC, updates the kernel's time zone and returns it.
Offsets ZoneAt(const KroRtcDateTime& utc) {
  const KroRtcTick tick = TickOf(utc);
  // The clock has to be set before the update, which decides by the current time whether daylight
  // saving applies.
  EXPECT_EQ(kroRtcSetCurrentTick(&tick), 0);
  EXPECT_EQ(kroRtcUtilUpdateConf(), 0);
  return KernelZone();
}

// A time zone, and its rule in the form in which the C library reads it.
struct Zone {
  // The number that the setting TimeZone takes.
  int32_t index;
  // In this notation the sign is turned round: STD9 lies nine hours behind UTC, which the kernel
  // holds as -540. M3.2.0/2 is the second Sunday of March at 02:00, and week 5 stands for the last
  // one in the month.
  const char* rule;

  friend std::ostream& operator<<(std::ostream& out, const Zone& zone) { return out << zone.rule; }
};

class DaylightSaving : public TimeZoneTest, public testing::WithParamInterface<Zone> {};

TEST_P(DaylightSaving, AgreesWithTheCLibraryOverTheYears) {
  UseZone(GetParam().index);
  // localtime_r needn't look at TZ by itself, so tzset has to follow the change of the variable.
  setenv("TZ", GetParam().rule, 1);
  tzset();
  constexpr time_t k2018 = 1'514'764'800;
  constexpr time_t k2024 = 1'704'067'200;
  // Runs from the start of 2018 to the start of 2024 in UTC. Steps of half an hour are needed
  // because some zones are half an hour off, and so are their changes in UTC.
  for (time_t half_hour = k2018; half_hour < k2024 && !HasFailure(); half_hour += 1800) {
    // Looking one minute before each step as well pins a change to its exact minute.
    for (time_t now : {half_hour - 60, half_hour}) {
      tm local;
      localtime_r(&now, &local);
      const int32_t daylight_saving = local.tm_isdst * 60;
      // Without the right clock or an update the comparison would mean nothing, so a failure ends
      // the test here.
      ASSERT_EQ(platform::SetRealTime({now, 0}), 0);
      ASSERT_EQ(kroRtcUtilUpdateConf(), 0);
      // tm_gmtoff is in seconds and includes daylight saving. Zone 3 in summer has -28,800, which
      // is -480 minutes, and taking off 60 leaves its -540.
      EXPECT_EQ(KernelZone(), Offsets(local.tm_gmtoff / 60 - daylight_saving, daylight_saving))
          << asctime(&local);
    }
  }
}

// There is one zone for each rule of daylight saving.
INSTANTIATE_TEST_SUITE_P(
    Zones, DaylightSaving,
    testing::Values(Zone{3, "STD9DST,M3.2.0/2,M11.1.0/2"}, Zone{8, "STD7DST,M4.1.0/2,M10.5.0/2"},
                    Zone{20, "STD4DST,M9.2.0/0,M4.4.0/0"}, Zone{27, "STD3DST,M2.3.0/0,M10.3.0/0"},
                    Zone{32, "STD1DST,M3.5.0/0,M10.5.0/1"}, Zone{33, "STD0DST,M4.5.0/2,M9.5.0/3"},
                    Zone{34, "STD0DST,M3.5.0/1,M10.5.0/2"}, Zone{38, "STD-1DST,M3.5.0/2,M10.5.0/3"},
                    Zone{42, "STD-1DST,M4.1.0/2,M9.1.0/2"}, Zone{68, "STD-2DST,M3.5.0/3,M10.5.0/4"},
                    Zone{71, "STD-2DST,M3.5.5/2,M10.1.0/2"},
                    Zone{75, "STD-2DST,M3.5.5/0,M10.5.5/0"}, Zone{89, "STD-3:30DST,J81/0,J265/0"},
                    Zone{94, "STD-4DST,M3.5.0/4,M10.5.0/5"},
                    Zone{113, "STD-9:30DST,M10.1.0/2,M4.1.0/3"},
                    Zone{118, "STD-12DST,M10.3.0/2,M1.3.0/3"},
                    Zone{119, "STD-13DST,M9.5.0/3,M4.1.0/4"}),
    [](const auto& zone) { return std::to_string(zone.param.index); });

TEST_F(TimeZoneTest, TheFirstLookIsRight) {
  // The change at 02:00 local time is at 11:00 UTC, six hours after the time used below.
  UseZone(3);
  // In this zone it is 20:00 on the evening before daylight saving begins. In UTC it is past 02:00
  // on the day on which it begins.
  EXPECT_EQ(ZoneAt({2014, 3, 9, 5, 0, 0, 0}), Offsets(-540, 0));
}

TEST_F(TimeZoneTest, DaylightSavingIsSuspended) {
  // By its yearly rule this zone has daylight saving from April to September. In 2014 there is a
  // gap from June 28 to July 27, which the comparison with the C library doesn't reach, as it
  // begins in 2018.
  UseZone(33);
  EXPECT_EQ(ZoneAt({2014, 6, 28, 1, 59, 0, 0}), Offsets(0, 60));
  EXPECT_EQ(ZoneAt({2014, 6, 28, 2, 0, 0, 0}), Offsets(0, 0));
  EXPECT_EQ(ZoneAt({2014, 7, 27, 1, 59, 0, 0}), Offsets(0, 0));
  EXPECT_EQ(ZoneAt({2014, 7, 27, 2, 0, 0, 0}), Offsets(0, 60));
}

TEST_F(TimeZoneTest, WithoutDaylightSavingTheZoneStays) {
  // Zone 38 has a rule that would add 60 minutes in July, but the setting switches it off.
  UseSettings("TimeZone = 38\nDaylightSaving = 0\n");
  EXPECT_EQ(ZoneAt({2014, 1, 1, 0, 0, 0, 0}), Offsets(60, 0));
  EXPECT_EQ(ZoneAt({2014, 7, 1, 0, 0, 0, 0}), Offsets(60, 0));
}

TEST_F(TimeZoneTest, AnUnknownZoneIsUtc) {
  // Valid numbers run from 0 to 119, so 120 is the first one outside and gets zeros. Zone 119 is
  // 780 minutes, or 13 hours, ahead.
  EXPECT_EQ(rtcUtilGetCountTimeZoneDstInfo(), 120);
  EXPECT_EQ(kroRtcUtilGetTimeZoneOffsetTime(119), 780);
  EXPECT_EQ(kroRtcUtilGetDst(119), 1);
  EXPECT_EQ(kroRtcUtilGetTimeZoneOffsetTime(120), 0);
  EXPECT_EQ(kroRtcUtilGetDst(120), 0);

  // Starts from another zone, so that the zeros below can only come from the update.
  kroRtcSetConf(0, 0, 540, 0);
  UseZone(-1);
  EXPECT_EQ(ZoneAt({2014, 7, 1, 0, 0, 0, 0}), Offsets(0, 0));
}

TEST_F(TimeZoneTest, WithoutSettingsNothingChanges) {
  kroRtcSetConf(0, 0, 540, 60);
  // The registry isn't started in this test. The update has to pass on that error and leave the
  // kernel's zone as it was set above.
  EXPECT_EQ(kroRtcUtilUpdateConf(), KRO_REGMGR_ERROR_NOT_STARTED);
  EXPECT_EQ(KernelZone(), Offsets(540, 60));
}

TEST_F(TimeZoneTest, SetsTheClockFromLocalTime) {
  UseZone(3);
  // The skipped 02:30 is taken as standard time: nine hours later it is 11:30 UTC, which clocks
  // there show as 03:30. The 01:30 that comes twice is taken as the first of the two, still in
  // daylight saving, so only eight hours are added.
  const struct {
    KroRtcDateTime local;
    KroRtcDateTime utc;
    int32_t daylight_saving;
  } kCases[] = {
      {{2014, 3, 9, 1, 30, 0, 0}, {2014, 3, 9, 10, 30, 0, 0}, 0},
      {{2014, 3, 9, 2, 30, 0, 0}, {2014, 3, 9, 11, 30, 0, 0}, 60},  // the hour that is skipped
      {{2014, 3, 9, 3, 30, 0, 0}, {2014, 3, 9, 11, 30, 0, 0}, 60},
      {{2014, 7, 9, 12, 0, 0, 0}, {2014, 7, 9, 20, 0, 0, 0}, 60},
      {{2014, 11, 2, 1, 30, 0, 0}, {2014, 11, 2, 9, 30, 0, 0}, 60},  // the hour that comes twice
      {{2014, 11, 2, 2, 30, 0, 0}, {2014, 11, 2, 11, 30, 0, 0}, 0},
  };
  for (const auto& [local, utc, daylight_saving] : kCases) {
    EXPECT_EQ(kroRtcUtilSetCurrentClockLocalTime(&local), 0);
    KroRtcDateTime now;
    EXPECT_EQ(kroRtcGetCurrentClock(&now, 0), 0);
    // All cases are at whole minutes, so dropping the seconds hides the time that has passed since
    // the clock was set.
    now.second = now.microsecond = 0;  // the clock keeps running
    EXPECT_EQ(now, utc) << local;
    EXPECT_EQ(KernelZone(), Offsets(-540, daylight_saving)) << local;
    // The next update must not change anything.
    EXPECT_EQ(kroRtcUtilUpdateConf(), 0);
    EXPECT_EQ(KernelZone(), Offsets(-540, daylight_saving)) << local;
  }

  const KroRtcDateTime before_1970 = {1969, 7, 20, 0, 0, 0, 0};
  EXPECT_EQ(kroRtcUtilSetCurrentClockLocalTime(&before_1970), -1);
  EXPECT_EQ(kroRtcUtilSetCurrentClockLocalTime(nullptr), -1);
  // The failed calls must leave the zone of the last case, which is standard time.
  EXPECT_EQ(KernelZone(), Offsets(-540, 0));
}

TEST_F(TimeZoneTest, LooksAndSettersDoNotGetInEachOthersWay) {
  UseZone(3);
  // The two dates differ in daylight saving but share the hour. Whichever thread sets the clock
  // last, local time must be shortly after 12:00. A clock from one call with the zone of the other
  // would be an hour off.
  const KroRtcDateTime kWinter = {2014, 1, 9, 12, 0, 0, 0};
  const KroRtcDateTime kSummer = {2014, 7, 9, 12, 0, 0, 0};
  std::vector<std::thread> threads;
  for (const KroRtcDateTime& local : {kWinter, kSummer}) {
    // The list that `local` refers to is gone once the loop ends, while the threads may still be
    // running, so each takes a copy.
    threads.emplace_back([local] {
      for (int i = 0; i < 5000; ++i) {
        kroRtcUtilSetCurrentClockLocalTime(&local);
        kroRtcUtilUpdateConf();
      }
    });
  }
  // The threads have to be finished before the clock and the zone are read, or these could change
  // between the two calls.
  for (std::thread& thread : threads) thread.join();
  KroRtcDateTime now;
  EXPECT_EQ(kroRtcGetCurrentClockLocalTime(&now), 0);
  EXPECT_EQ(now.hour, 12);
  // Either date may have won, so the expected daylight saving follows from the month that the
  // clock shows.
  EXPECT_EQ(KernelZone(), Offsets(-540, now.month == kSummer.month ? 60 : 0));
}

TEST_F(TimeZoneTest, TheThreadFollowsTheClockAndEndsWhenAsked) {
  UseZone(113);
  const auto wait_for = [](Offsets expected) {
    // The thread updates the zone in its own time, so the test keeps looking until the value
    // appears.
    EXPECT_TRUE(Eventually([&] { return KernelZone() == expected; }));
  };
  const KroRtcTick may = TickOf({2014, 5, 1, 0, 0, 0, 0});
  // Set before the thread starts, so that its first look finds May, when this zone has no daylight
  // saving.
  kroRtcSetCurrentTick(&may);
  EXPECT_EQ(kroRtcUtilInitialize(), 0);
  wait_for({570, 0});
  // 200 days after May 1 is November 17. Daylight saving began in October there, and the thread
  // has to notice without being called.
  platform::PassTime(std::chrono::days(200));
  wait_for({570, 60});

  EXPECT_EQ(kroRtcUtilTerminate(), 0);
  // With the thread gone there is nothing left to end, which is an error.
  EXPECT_EQ(kroRtcUtilTerminate(), kroKernelError(platform::kNoProcess));
  // If the thread had held a lock when it ended, these calls would wait forever.
  EXPECT_EQ(kroRtcUtilUpdateConf(), 0);
  // Ending the thread isn't final: it can be started and ended again.
  EXPECT_EQ(kroRtcUtilInitialize(), 0);
  EXPECT_EQ(kroRtcUtilTerminate(), 0);
}

}  // namespace
