// Tests of timers and of points in time.
#include "yn/ynext/time/time.h"

#include <unistd.h>

#include <fstream>
#include <latch>

#include "support/code.h"
#include "support/eventually.h"
#include "support/inbox.h"
#include "yn/ynext/minute.h"
#include "yn/ynext/time/callout.h"

namespace kro::yn {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

struct Timer final : Callout::Handler {
  Timer(CalloutContext& context, std::function<void()> what)
      : action(std::move(what)), callout(&context) {}
  int32_t Start(uint32_t delay) { return callout.Start(delay, this); }
  void onCallout() override {
    const auto copy = action;  // the call may destroy this timer
    copy();
  }

  std::function<void()> action;
  Callout callout;
};

// Returns true if the given thread of this process is waiting.
bool IsAsleep(pid_t thread) {
  std::ifstream stat("/proc/self/task/" + std::to_string(thread) + "/stat");
  std::string id, name, state;
  stat >> id >> name >> state;
  return state == "S";
}

class CalloutTest : public testing::Test {
 protected:
  CalloutTest() { EXPECT_EQ(context_.Init("test", 0, 16384, 0), 0); }
  std::function<void()> Say(int number) {
    return [this, number] { fired_.Put(number); };
  }

  Inbox<int> fired_;
  CalloutContext context_;
};

TEST_F(CalloutTest, TimersFireByTheirLastDeadlineUnlessStopped) {
  Timer a(context_, Say(30)), b(context_, Say(10)), c(context_, Say(20)), d(context_, Say(0));
  a.Start(5 * kMinute);
  a.Start(30 * kMinute);
  b.Start(10 * kMinute);
  c.Start(20 * kMinute);
  d.Start(15 * kMinute);
  d.callout.Stop();
  platform::PassTime(25min);
  EXPECT_THAT(fired_.Next(2), ElementsAre(10, 20));
  EXPECT_FALSE(a.callout.IsTimedout());
  platform::PassTime(5min);
  EXPECT_THAT(fired_.Next(1), ElementsAre(30));
  a.callout.Stop();
  EXPECT_TRUE(a.callout.IsTimedout());
  EXPECT_FALSE(d.callout.IsTimedout());
}

TEST_F(CalloutTest, AStopWaitsForTheHandlerAndUndoesItsRestart) {
  std::latch go_on(1);
  Timer timer(context_, [&] {
    fired_.Put(1);
    go_on.wait();
    timer.Start(kMinute);
    fired_.Put(2);
  });
  timer.Start(0);
  ASSERT_THAT(fired_.Next(1), ElementsAre(1));
  std::atomic<pid_t> stopper_id = 0;
  std::jthread stopper([&] {
    stopper_id = gettid();
    timer.callout.Stop();
    fired_.Put(3);
  });
  EXPECT_TRUE(Eventually([&] { return stopper_id != 0 && IsAsleep(stopper_id); }));
  go_on.count_down();
  EXPECT_THAT(fired_.Next(2), ElementsAre(2, 3));
  Timer later(context_, Say(4));
  later.Start(2 * kMinute);
  platform::PassTime(2min);
  EXPECT_THAT(fired_.Next(1), ElementsAre(4));
}

TEST_F(CalloutTest, AHandlerThatRestartsAtOnceCanStillBeStopped) {
  std::atomic<int> rounds = 0;
  Timer timer(context_, [&] { ++rounds, timer.Start(0); });
  timer.Start(0);
  ASSERT_TRUE(Eventually([&] { return rounds > 100; }));
  timer.callout.Stop();
  EXPECT_FALSE(timer.callout.IsStarted());
}

TEST_F(CalloutTest, AHandlerMayDestroyItsCallout) {
  std::unique_ptr<Timer> timer;
  timer = std::make_unique<Timer>(context_, [&] { timer.reset(), fired_.Put(1); });
  timer->Start(0);
  EXPECT_THAT(fired_.Next(1), ElementsAre(1));
}

TEST_F(CalloutTest, TheEndOfAContextComesAtAnyMomentAndDropsItsTimers) {
  Timer timer(context_, Say(1));
  for (int round = 0; round < 200; ++round) {
    ASSERT_EQ(timer.Start(kMinute), 0);
    context_.Destroy();
    ASSERT_EQ(Code(timer.Start(0)), 0x80558001);
    ASSERT_EQ(context_.Init("test", 0, 0, 0), 0);
  }
  EXPECT_EQ(Code(context_.Init("test", 0, 0, 0)), 0x80559e03);
  EXPECT_THAT(fired_.Rest(), ElementsAre());
}

TEST_F(CalloutTest, AnArmedEntryIsNotArmedAgain) {
  const auto say = [](void* inbox) { static_cast<Inbox<int>*>(inbox)->Put(1); };
  KroYnCalloutEntry entry;
  ASSERT_EQ(kroYnCalloutInit(0, 0), 0);
  ASSERT_EQ(kroYnCalloutStart(&entry, kMinute, say, &fired_), 0);
  EXPECT_EQ(Code(kroYnCalloutStart(&entry, 60 * kMinute, say, nullptr)), 0x80558006);
  platform::PassTime(1min);
  EXPECT_THAT(fired_.Next(1), ElementsAre(1));
  int32_t removed = 1;
  EXPECT_EQ(kroYnCalloutStop(&entry, &removed), 0);
  EXPECT_EQ(removed, 0);
  kroYnCalloutTerm();
}

TEST(Callout, OfEqualDeadlinesTheLastArmedIsFirst) {
  decltype(KroYnCalloutCtx::armed) armed;
  KroYnCalloutEntry first{}, second{};
  armed.Insert(first);
  armed.Insert(second);
  EXPECT_EQ(armed.first(), &second);
}

TEST(Time, AddsInPlaceAndConverts) {
  Time time;
  int64_t seconds;
  EXPECT_EQ(Code(time.ConvertToPosixTime(&seconds)), 0x80558009);
  ASSERT_EQ(kroYnRtcParseRFC3339(&time.tick, "1970-01-01T01:00:00+01:00"), 0);
  time.AddDays(1).AddHours(1).AddMinutes(1).AddSeconds(-1) + KroRtcTick{2'000'000};
  ASSERT_EQ(time.ConvertToPosixTime(&seconds), 0);
  EXPECT_EQ(seconds, 86400 + 3600 + 60 + 1);
  EXPECT_TRUE(KroRtcTick{1} << 63 > time);
}

}  // namespace
}  // namespace kro::yn
