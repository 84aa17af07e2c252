#include <gmock/gmock.h>

#include <semaphore>

#include "support/eventually.h"
#include "support/inbox.h"
#include "updater/scheduler/update_net_trigger.h"
#include "updater/scheduler/update_timer.h"
#include "updater/updater_fixture.h"

namespace kro::Updater::Scheduler {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

KroRtcTick At(uint16_t day, uint16_t hour, uint16_t minute = 0) {
  const KroRtcDateTime date = {2014, 6, day, hour, minute, 0, 0};
  KroRtcTick tick;
  kroRtcGetTick(&date, &tick);
  return tick;
}

TEST(ChooseMoment, PicksFromWhatIsLeftOfTheWindow) {
  const struct {
    KroRtcTick now, last_check, start, end;
  } kCases[] = {
      {At(1, 3), 0, At(1, 4), At(1, 6)},
      {At(1, 5), 0, At(1, 5), At(1, 6)},
      {At(1, 6), 0, At(2, 4), At(2, 6)},
      {At(1, 5), At(1, 4, 30), At(2, 4), At(2, 6)},
      {At(2, 5), At(1, 4, 30), At(2, 5), At(2, 6)},
      {At(1, 6, 1), At(1, 6, 1), At(2, 4), At(2, 6)},
  };
  for (const auto& [now, last_check, start, end] : kCases) {
    EXPECT_EQ(ChooseMoment(now, last_check, 0), start);
    EXPECT_EQ(ChooseMoment(now, last_check, 1u << 31), (start + end) / 2);
    EXPECT_LT(ChooseMoment(now, last_check, UINT32_MAX), end);
  }
}

class SchedulerTest : public DeviceTest {
 protected:
  // Returns checks that always fail. Each puts "TITLE FLAGS" into `checks_`.
  CheckCalls Calls() {
    return {[this](auto&, const auto& param, auto*) {
              checks_.Put("system " + std::to_string(param.flags));
              may_end_.acquire();
              return -1;
            },
            [this](auto&, const auto& param, auto*) {
              checks_.Put(param.titleId + (" " + std::to_string(param.flags)));
              return -1;
            }};
  }

  std::vector<std::string> RecentTitles(AppDbJson& titles) {
    std::vector<std::string> ids;
    EXPECT_EQ(titles.Open(), 0);
    EXPECT_EQ(titles.GetRecentTitle(&ids), 0);
    return ids;
  }

  Inbox<std::string> checks_;
  std::counting_semaphore<> may_end_{0};
  CallbackSlot events_;
};

TEST_F(SchedulerTest, WaitsOutAnIntervalThatHasTooManyMicrosecondsForAWord) {
  WritePlayedTitles(device_, Played("A") + "," + Played("B"));
  StartLowerFloors(device_, {{"UpdateTimer", "4295"}});
  UpdateTimer timer(Calls(), events_);
  ASSERT_EQ(timer.Initialize(), 0);
  timer.Release();
  may_end_.release(100);
  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(AwaitTimedWait(4200s, 4295s));
    platform::PassTime(4000s);  // which wakes the wait, too early
    ASSERT_TRUE(AwaitTimedWait(200s, 295s));
    EXPECT_THAT(checks_.Rest(), IsEmpty());
    platform::PassTime(295s);
    EXPECT_THAT(checks_.Next(3), ElementsAre("system 4", "A 5", "B 5"));
  }
  EXPECT_EQ(timer.next_check(), 0u);
}

TEST_F(SchedulerTest, ChecksDailyForANegativeInterval) {
  StartLowerFloors(device_, {{"UpdateTimer", "-5"}});
  const KroRtcTick noon = At(1, 12);
  kroRtcSetCurrentTick(&noon);
  UpdateTimer timer(Calls(), events_);
  ASSERT_EQ(timer.Initialize(), 0);
  timer.Release();
  ASSERT_TRUE(AwaitTimedWait(1s, 60s));
  EXPECT_GE(timer.next_check(), At(2, 4));
  EXPECT_THAT(checks_.Rest(), IsEmpty());

  // The clock is set to a time after the chosen moment. The timer notices it at its next look.
  may_end_.release();
  const KroRtcTick later = At(2, 12);
  kroRtcSetCurrentTick(&later);
  platform::PassTime(60s);
  EXPECT_THAT(checks_.Next(1), ElementsAre("system 4"));
}

TEST_F(SchedulerTest, ChoosesAgainWhenAClockThatWasFarAheadIsCorrected) {
  StartLowerFloors(device_);
  const KroRtcTick wrong = At(30, 12);
  kroRtcSetCurrentTick(&wrong);
  UpdateTimer timer(Calls(), events_);
  ASSERT_EQ(timer.Initialize(), 0);
  timer.Release();
  ASSERT_TRUE(AwaitTimedWait(1s, 60s));

  may_end_.release();
  const KroRtcTick right = At(1, 12);
  kroRtcSetCurrentTick(&right);
  platform::PassTime(60s);
  EXPECT_TRUE(Eventually([&] { return timer.next_check() < At(3, 0); }));
  EXPECT_THAT(checks_.Rest(), IsEmpty());
}

TEST_F(SchedulerTest, TheNetTriggerDropsRequestsDuringARound) {
  WritePlayedTitles(device_, Played("A"));
  StartLowerFloors(device_);
  UpdateNetTrigger trigger(Calls());
  ASSERT_EQ(trigger.Initialize(), 0);
  UpdateNetTrigger::NetctlCallback(2, 3, 0, 0, 0, &trigger);
  EXPECT_THAT(checks_.Next(1), ElementsAre("system 0"));
  trigger.RequestCheck(UpdateCheckTriggerType::kTimer);
  may_end_.release(1000000);
  EXPECT_THAT(checks_.Next(1), ElementsAre("A 1"));

  std::vector<std::string> next;
  EXPECT_TRUE(Eventually([&] {
    UpdateNetTrigger::NetctlCallback(2, 3, 0, 0, 0, &trigger);
    return !(next = checks_.Rest()).empty();
  }));
  trigger.Finalize();
  EXPECT_THAT(next, testing::Each("system 0"));
  EXPECT_THAT(checks_.Rest(), testing::Each("system 0"));
}

TEST_F(SchedulerTest, TitlesAreRecentForThreeMonthsAndABadLastOneHidesNone) {
  WritePlayedTitles(device_, Played("OLD", DaysAgo(93)) + "," + Played("A", DaysAgo(88)) + ",7," +
                                 With(Played("ID-THAT-IS-TOO-LONG"), R"("01.01")", "null") + "," +
                                 Played("BAD", DaysAgo(1).substr(0, 19)));
  StartLowerFloors(device_);
  AppDbJson titles;
  EXPECT_THAT(RecentTitles(titles), ElementsAre("A", "ID-THAT-IS-T"));
  EXPECT_STREQ(titles.GetAppInfo("ID-THAT-IS-T")->app_version, "");

  WritePlayedTitles(device_, Played("NEW"));
  platform::PassTime(std::chrono::days(5));
  EXPECT_THAT(RecentTitles(titles), ElementsAre("ID-THAT-IS-T")) << "the file is read once";

  ASSERT_EQ(titles.Save("/a/b/titles.json"), 0);
  WriteFile(device_.user_partition() / "system/updater/ryx/appdb.json",
            ReadFile(device_.folder() / "root/a/b/titles.json"));
  AppDbJson saved;
  EXPECT_THAT(RecentTitles(saved), ElementsAre("ID-THAT-IS-T"));
}

TEST_F(SchedulerTest, ReadsMoreTitlesThanTheJsonHeapHasRoomFor) {
  std::string titles = Played("0");
  for (int i = 1; i < 3000; ++i) titles += ", " + Played(std::to_string(i));
  WritePlayedTitles(device_, titles);
  StartLowerFloors(device_);
  AppDbJson played;
  EXPECT_EQ(RecentTitles(played).size(), 3000u);
}

TEST_F(SchedulerTest, TitlesAreReadAgainAfterAFailure) {
  StartLowerFloors(device_);
  AppDbJson titles;
  EXPECT_EQ(Code(titles.Open()), 0x80020002u);
  WritePlayedTitles(device_, Played("A") + ",{");
  EXPECT_EQ(Code(titles.Open()), 0x80848101u);
  EXPECT_EQ(PowerControl::ReleaseHDD("Updater"), -1) << "the disk has been given back";
  WritePlayedTitles(device_, Played("A"));
  EXPECT_THAT(RecentTitles(titles), ElementsAre("A"));
}

}  // namespace
}  // namespace kro::Updater::Scheduler
