#include "system/rtc/rtc_util.h"
#include "updater/core/core_fixture.h"
#include "updater/core/updater_ryx.h"
#include "updater/core/upsrv_tasks.h"
#include "updater/core/upsrv_util.h"

namespace {

using namespace std::chrono_literals;
using testing::IsEmpty;
using testing::SizeIs;
using ServiceTest = CoreTest;

// Sets the clock. The time zone's offset depends on the date, so the second try uses the new one.
void SetLocalTime(KroRtcTick local) {
  for (int look = 0; look < 2; ++look) {
    KroRtcTick utc;
    kroRtcConvertLocalTimeToUtc(&local, &utc);
    kroRtcSetCurrentTick(&utc);
    kroRtcUtilUpdateConf();
  }
}

TEST_F(ServiceTest, ChecksEveryMorningOfAYear) {
  constexpr KroRtcTick kHour = 3'600'000'000;
  constexpr KroRtcTick kDay = 24 * kHour;
  const KroRtcDateTime new_year = {2030, 1, 1, 12, 0, 0, 0};
  KroRtcTick moment;
  kroRtcGetTick(&new_year, &moment);
  kroRtcSetCurrentTick(&moment);
  const KroRtcTick first_day = moment / kDay + 1;
  Start({{"UpdateTimer", std::nullopt}});  // the sample's zone has daylight saving

  std::set<int32_t> offsets;
  std::set<KroRtcTick> times;
  for (int day = 0; day < 365; ++day) {
    const bool fails = day % 7 == 3;
    list.Set(fails ? "nonsense" : Response(200, With(kList, "01.700.000", "01.610.001")));
    ASSERT_EQ(events_.Next(1).at(0).type, 1);
    KroRtcDateTime date;
    ASSERT_EQ(kroUpsrvGetNextUpdateDateTimeInt(&date), 0);
    kroRtcGetTick(&date, &moment);
    ASSERT_EQ(moment / kDay, first_day + day);
    ASSERT_THAT(date.hour, testing::AnyOf(4, 5));
    times.insert(moment % kDay);

    SetLocalTime(moment - 2 * kHour);
    platform::PassTime(1min);
    offsets.insert(platform::GetTimeZone().daylight_saving_minutes);
    ASSERT_THAT(list.requests.Rest(), IsEmpty());
    // The clock is set back each time, so the day can't pass while the test waits for the timer.
    ASSERT_TRUE(PassTimeUntil(1min, [&] {
      if (!list.requests.Rest().empty()) return true;
      SetLocalTime(moment);
      return false;
    }));
    const Event check = events_.Next(1).at(0);
    ASSERT_EQ(check.type, 2);
    ASSERT_EQ(check.errorCode < 0, fails);
  }
  EXPECT_THAT(offsets, SizeIs(2));
  EXPECT_THAT(times, SizeIs(testing::Gt(360)));
}

TEST_F(ServiceTest, ChecksOnSeveralThreadsAndLeavesNothingBehind) {
  WritePlayedTitles(device, Played("KXTA00001"));
  Start({{"UpdateTimer", "1000"}});
  const auto descriptors = [&] {
    Eventually([&] {
      return list_server.closed() + patch_server.closed() ==
             list_server.connections() + patch_server.connections();
    });
    return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd"));
  };
  const auto ask = [](KroUpsrvUpdateCheckMode mode) {
    const KroUpsrvUpdateCheckParam param = {KRO_UPSRV_FORCE_LEVEL_AVAILABLE, mode, "", 0};
    UpsrvUpdateChecker* handle;
    KroUpsrvUpdateCheckResult result;
    kroUpsrvUpdateCheckCreateHandlerInt(&handle);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(kroUpsrvUpdateCheckDoCheckSystemInt(handle, &param, &result), 0);
    }
    kroUpsrvUpdateCheckDestroyHandlerInt(handle);
  };
  constexpr int kRounds = 8;
  ptrdiff_t after_first = 0;
  for (int round = 0; round < kRounds; ++round) {
    ASSERT_TRUE(AwaitTimedWait(100s, 1000s));
    if (round == 1) after_first = descriptors();
    const std::jthread fresh(ask, KRO_UPSRV_CHECK_MODE_FRESH);
    const std::jthread cached(ask, KRO_UPSRV_CHECK_MODE_CACHED_OR_FRESH);
    platform::PassTime(1000s);
    ASSERT_THAT(patch.requests.Next(1), SizeIs(1));
  }
  ASSERT_TRUE(AwaitTimedWait(100s, 1000s));
  EXPECT_EQ(descriptors(), after_first);
  EXPECT_EQ(device.BootRequests().size(), kRounds * strlen("8\n8\n"));
  for (const Event& event : events_.Rest()) EXPECT_EQ(event.errorCode, 0);
}

TEST_F(ServiceTest, EndsInTheMiddleOfARoundAndStartsAgain) {
  WritePlayedTitles(device, Played("KXTA00001"));
  Start({{"UpdateTimer", "1000"}});
  EXPECT_EQ(Code(kroUpsrvInitializeInt(nullptr)), 0x80182501u);
  list.Set(kSilence);
  ASSERT_TRUE(AwaitTimedWait(100s, 1000s));
  platform::PassTime(1000s);
  ASSERT_THAT(list.requests.Next(1), SizeIs(1));
  EXPECT_EQ(kroUpsrvTerminateInt(), 0);
  EXPECT_EQ(patch_server.connections(), 0);
  EXPECT_EQ(PowerControl::ReleaseHDD("Updater"), -1) << "the disk has been given back";
  EXPECT_EQ(CheckSystem(), 0x80182502u);

  list.Set(Response(200, kList));
  events_.Rest();
  EXPECT_EQ(kroUpsrvInitializeInt(nullptr), 0);
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_THAT(events_.Rest(), IsEmpty()) << "the callback has gone with the old service";
}

TEST_F(ServiceTest, TheLastTenEventsWaitForAClient) {
  StartLowerFloors(device, {{"UpdateTimer", "2000000000"}});
  ASSERT_EQ(kroUpdaterRyxInit(), 0);
  const auto send = [](int type, int32_t code) {
    Event event = {};
    event.type = KroUpsrvEventType{type};
    event.errorCode = code;
    EXPECT_EQ(_kroUpsrvUpdateCheckUnregisterCallbackInt(&event), 0);
  };
  std::vector<int32_t> codes;
  const auto keep = [](KroUpdaterRyxCallbackEvent event, void* kept) {
    static_cast<std::vector<int32_t>*>(kept)->push_back(event.error_code);
  };
  for (int32_t code = 1; code <= 12; ++code) send(2, code);
  send(4, 13);
  int32_t client;
  ASSERT_EQ(kroUpdaterRyxRegisterCallback(keep, &codes, &client), 0);
  EXPECT_THAT(codes, ElementsAre(3, 4, 5, 6, 7, 8, 9, 10, 11, 12));
  EXPECT_EQ(Code(kroUpdaterRyxRegisterCallback(keep, &codes, &client)), 0x80182509u);
  EXPECT_EQ(Code(kroUpdaterRyxInit()), 0x80182509u);

  codes.clear();
  EXPECT_EQ(Code(kroUpdaterRyxUnregisterCallback(0)), 0x80182504u);
  EXPECT_EQ(kroUpdaterRyxUnregisterCallback(client), 0);
  send(3, 14);
  EXPECT_THAT(codes, IsEmpty());
  kroUpdaterRyxRegisterCallback(keep, &codes, &client);
  send(3, 15);
  EXPECT_EQ(kroUpdaterRyxTerm(), 0);
  send(3, 16);
  EXPECT_THAT(codes, ElementsAre(14, 15));
}

TEST_F(ServiceTest, AnswersForStoredAndNewTasks) {
  StoredTask stored = StoredSystemUpdate(0x01700000);
  stored[oru::key::kRunState] = 3;
  stored[oru::key::kTitle] = "A long title";
  WriteStoredTask(device, 7, stored);
  Start();
  KroUpsrvUpdateTaskInfo info;
  ASSERT_EQ(kroUpsrvUpdateGetUpdateTaskInfoInt(1, &info), 0);
  EXPECT_EQ(info.state, 3);
  EXPECT_STREQ(info.title, "A long tit");
  EXPECT_STREQ(info.source, "http://127.0.0.1/item");
  EXPECT_EQ(kroUpsrvIsBusyInt(), 1);

  int32_t id;
  bool display = false;
  char text[100];
  KroUpsrvUpdateProgressParams progress;
  const std::pair<int32_t, uint32_t> calls[] = {
      {kroUpsrvUpdateCreateUpdateTaskInt(&id), 0},
      {kroUpsrvUpdateStartUpdateTaskInt(2), 0x80182505},
      {kroUpsrvUpdateSetUpdateModeInt(1), 0x80182505},
      {kroUpsrvUpdateGetDownloadProgressInt(1, KRO_UPSRV_TASK_DOWNLOADING, &progress), 0},
      {kroUpsrvUpdateGetDownloadProgressInt(1, KRO_UPSRV_TASK_STARTED, &progress), 0x80182602},
      {kroUpsrvUpdateGetDownloadProgressInt(1, KRO_UPSRV_TASK_DOWNLOADING, nullptr), 0x80182504},
      {kroUpsrvUpdateGetEulaDisplayInt(1, &display), 0x80182615},
      {kroUpsrvUpdateSetEulaAcceptInt(9, true), 0x80182506},
      {kroUpsrvUpdateSetEulaAcceptInt(9, false), 0},
      {kroUpsrvUpdateGetFeatureListInt(1, sizeof text, text), 0},
      {kroUpsrvUpdateDestroyUpdateTaskInt(2), 0},
      {kroUpsrvUpdateDestroyUpdateTaskInt(2), 0x80182506},
      {kroUpsrvUpdateDoUpdate(KroUpsrvUpdateDownloadType{3}, 0x01800000, &id), 0x80182602},
      {kroUpsrvUpdateDoUpdate(KRO_UPSRV_DOWNLOAD_DISC, 0x01650000, &id), 0},
  };
  for (const auto& call : calls) EXPECT_EQ(Code(call.first), call.second) << &call - calls;
  EXPECT_TRUE(display);
  EXPECT_EQ(text, list_server.Url("/update/kx9/html/us/01/kx9-updatefeature.html"));
  EXPECT_EQ(id, 0x01700000);
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_EQ(result_, 1);
  EXPECT_EQ(list_server.connections(), 0) << "an update that was asked for is under way";

  EXPECT_EQ(kroUpsrvUpdateDoUpdate(KRO_UPSRV_DOWNLOAD_NETWORK, 0x01800000, &id), 0);
  EXPECT_THAT(list.requests.Rest(), SizeIs(1));
  KroUpsrvUpdateTaskMgrInfo tasks;
  EXPECT_EQ(kroUpsrvUpdateGetUpdateTaskMgrInfoInt(&tasks), 0);
  EXPECT_EQ(tasks.currentTaskId, -1);
  EXPECT_EQ(tasks.taskCount, 0);
  EXPECT_EQ(Code(kroUpsrvUpdateExternalDeviceUpdateCheckInt(1, text)), 0x80182613u);

  const KroUpsrvInternalVogInfo package = {1, "/mnt/usb/p", "1.80", 0x01800000};
  EXPECT_EQ(kroUpsrvUpdateDoLocalUpdateInt(&package, &id), 0);
  EXPECT_EQ(id, 7);
  EXPECT_EQ(device.BootRequests(), "8\n");
}

TEST(UpsrvUtil, ResolvesPathsLabelsVersionsAndOnlyRecordsAReboot) {
  using kro::Updater::Util::UpsrvUtil;
  std::string path;
  EXPECT_EQ(UpsrvUtil::ResolvePath("/usb/a", &path), 0);
  EXPECT_EQ(path, "/mnt/usb/a");
  EXPECT_EQ(Code(UpsrvUtil::ResolvePath("/user/a", &path)), 0x80182602u);
  char label[8];
  UpsrvUtil::GetVersionLabel(0x01610001, label, sizeof label);
  EXPECT_STREQ(label, "1.61");

  const TestDevice device;
  EXPECT_EXIT(UpsrvUtil::Reboot(), testing::ExitedWithCode(0), "");
  EXPECT_EQ(device.BootRequests(), "reboot\n");
}

}  // namespace
