#include <algorithm>
#include <future>
#include <thread>

#include "common_lib/frame/event_flag.h"
#include "net/porting/callback_table.h"
#include "net/porting/control_fixture.h"
#include "net/porting/interface_watch.h"
#include "net/porting/pthread_mutex.h"
#include "net/porting/registry.h"
#include "net/porting/retry_pacing.h"
#include "platform/clock.h"
#include "platform/net/interface_events.h"
#include "support/eventually.h"

namespace net {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(EventFlag, WakesForWantedBitsAndKeepsTheOthers) {
  frame::EventFlag flag;
  flag.Set(0x4);
  EXPECT_FALSE(flag.Wait(0x3, platform::After(10ms)));
  std::jthread setter([&] { flag.Set(0x1); });
  EXPECT_TRUE(flag.Wait(0x3));
  EXPECT_EQ(flag.Take(0x3), 0x1u);
  EXPECT_EQ(flag.Take(0x7), 0x4u);
}

TEST(RetryPacing, HoldsBackFromTheSixthHastyRetryUntilOneComesLate) {
  RetryPacing pacing;
  int64_t now = 0;
  std::vector<int64_t> delays;
  for (int gap : {0, 100, 100, 100, 100, 999, 100, 100, 1000, 100}) {
    now += gap * 1000;
    const auto delay = pacing.Delay(now);
    now += delay.count();
    delays.push_back(delay / 1ms);
  }
  EXPECT_THAT(delays, ElementsAre(0, 0, 0, 0, 0, 0, 1000, 1000, 0, 0));
}

TEST(CallbackTable, LetsACallbackChangeTheTable) {
  struct Changer {
    CallbackTable table;
    StepRecorder removed, added;
  } changer;
  const auto change = [](int32_t, int32_t, int32_t, int32_t, int32_t, void* argument) {
    auto& self = *static_cast<Changer*>(argument);
    int32_t id;
    self.table.Add(StepRecorder::Record, &self.added, &id);
    self.table.Remove(0);
    self.table.Remove(1);
  };
  int32_t id;
  changer.table.Add(change, &changer, &id);
  changer.table.Add(StepRecorder::Record, &changer.removed, &id);
  changer.table.CallAll(0, 1, 2, 3);
  changer.table.CallAll(1, 2, 3, 4);
  EXPECT_THAT(changer.removed.Rest(), ElementsAre());
  EXPECT_THAT(changer.added.Rest(), ElementsAre(Step{0, 1, 2, 3}, Step{1, 2, 3, 4}));
}

TEST(NetPthreadMutex, IsRecursive) {
  pthread_mutex_t mutex;
  ASSERT_EQ(kroNetPthreadMutexInit(&mutex, "KroGameUpdate"), 0);
  EXPECT_EQ(kroNetPthreadMutexLock(&mutex), 0);
  EXPECT_EQ(kroNetPthreadMutexLock(&mutex), 0);
  EXPECT_EQ(kroNetPthreadMutexUnlock(&mutex), 0);
  std::thread([&] { EXPECT_EQ(pthread_mutex_trylock(&mutex), EBUSY); }).join();
  EXPECT_EQ(kroNetPthreadMutexUnlock(&mutex), 0);
  EXPECT_EQ(kroNetPthreadMutexDestroy(&mutex), 0);
}

using RegistryTest = ControlTest;

TEST_F(RegistryTest, GivesTheUpdaterItsSettings) {
  LoadSettings({{"SystemLanguage", "7"},
                {"OnlineTestPatch", "8"},
                {"OnlineProxyEnabled", "9"},
                {"OnlineProxyPort", "3128"},
                {"FakeFinalized", std::nullopt},
                {"OnlineProxyServer", std::string(255, 's')},
                {"OnlineProxyUser", std::string(64, 'u')},
                {"OnlineProxyPassword", std::string(64, 'p')}});
  const auto integer = [](auto getter) {
    int32_t value = 0;
    const int32_t result = getter(&value);
    return result == 0 ? value : result;
  };
  const auto text = [](auto getter, size_t size) {
    std::vector<char> buffer(size, 'x');
    EXPECT_EQ(getter(buffer.data()), 0);
    return std::string(buffer.data());
  };
  EXPECT_EQ(integer(kroNetRegMgrGetSystemLanguage), 7);
  EXPECT_EQ(integer(kroNetRegMgrGetYnTestPatch), 8);
  EXPECT_EQ(integer(kroNetRegMgrGetYnTppsProxyFlag), 9);
  EXPECT_EQ(integer(kroNetRegMgrGetYnTppsProxyPort), 3128);
  EXPECT_EQ(integer(kroNetRegMgrGetFakeFinalized), KRO_REGMGR_ERROR_NOT_FOUND);
  EXPECT_EQ(text(kroNetRegMgrGetYnEnv, 17), "yn");
  EXPECT_EQ(text(kroNetRegMgrGetYnTppsProxySvr, 256), std::string(255, 's'));
  EXPECT_EQ(text(kroNetRegMgrGetYnTppsProxyUser, 65), std::string(64, 'u'));
  EXPECT_EQ(text(kroNetRegMgrGetYnTppsProxyPwd, 65), std::string(64, 'p'));
}

TEST_F(RegistryTest, TerminatesATextThatFillsItsBuffer) {
  const std::string longest = "sixteen letters!";
  std::istringstream text("OnlineEnvironment = " + longest);
  std::vector<uint8_t> file = lab::MakeSettingsFile(text, lab::SettingsForm::kPlain);
  std::search(file.begin(), file.end(), longest.begin(), longest.end())[16] = '?';
  WriteSettingsFile(device_, file);
  kroRegMgrModuleStart();

  char buffer[17];
  ASSERT_EQ(kroRegMgrGetStr(setting::kOnlineEnvironment, buffer, sizeof buffer), 0);
  ASSERT_EQ(buffer[16], '?');
  ASSERT_EQ(kroNetRegMgrGetYnEnv(buffer), 0);
  EXPECT_EQ(buffer[16], '\0');
  buffer[16] = '?';
  SettingsReader().Text(setting::kOnlineEnvironment, buffer);
  EXPECT_EQ(buffer, longest);
}

class InterfaceWatchTest : public ControlTest {
 protected:
  InterfaceWatchTest() { EXPECT_EQ(watch_.Start(), 0); }
  ~InterfaceWatchTest() override { watch_.Stop(); }

  InterfaceWatch watch_{KRO_NET_IF_ETH0, KRO_NET_IF_WLAN0};
};

TEST_F(InterfaceWatchTest, KeepsEventsWhileItWaitsForAnotherInterface) {
  platform::PostInterfaceEvents(kroNetGetNameToIndex(KRO_NET_IF_ETH0),
                                platform::kEthernetLinkEvent);
  EXPECT_EQ(watch_.BringUp(KRO_NET_IF_WLAN0), 0);
  EXPECT_TRUE(IsUp("wlan0"));
  EXPECT_EQ(watch_.BringUp(KRO_NET_IF_WLAN0), 0) << "also if it is up already";
  EXPECT_EQ(watch_.BringDown(KRO_NET_IF_WLAN0), 0);
  EXPECT_FALSE(IsUp("wlan0"));
  EXPECT_EQ(watch_.Take(KRO_NET_IF_ETH0, ~uint64_t{0}), platform::kEthernetLinkEvent);
}

TEST_F(InterfaceWatchTest, NeverWaitsForEver) {
  lab::Run("ip link delete eth0");
  EXPECT_EQ(Code(watch_.BringUp(KRO_NET_IF_ETH0)), 0x80411302);

  auto up = std::async(std::launch::async, [&] { return watch_.BringUp(KRO_NET_IF_WLAN1); });
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return up.wait_for(0s) == std::future_status::ready; }));
  EXPECT_EQ(Code(up.get()), 0x8041013c) << "its event goes elsewhere";
}

}  // namespace
}  // namespace net
