// Both state machines together, and the settings that switch them on and off.

#include "net/module/net_module.h"

#include <atomic>

#include "net/apctl/apctl_steps.h"
#include "net/netctl/netctl_fixture.h"

// While this is true, the settings say that neither network is allowed.
std::atomic<bool> switched_off = false;
std::atomic<int> missing_settings_asked = 0;
extern "C" int32_t __real__Z15kroRegMgrGetIntjPi(uint32_t id, int32_t* value);
// The registry never changes while the process runs. So the linker makes all calls of
// kroRegMgrGetInt go through this function, which can change the answer.
extern "C" int32_t __wrap__Z15kroRegMgrGetIntjPi(uint32_t id, int32_t* value) {
  const int32_t result = __real__Z15kroRegMgrGetIntjPi(id, value);
  if (result != 0) ++missing_settings_asked;
  const bool is_switch = id == setting::kNetworkInStandby || id == setting::kAccessPointEnabled;
  if (is_switch && switched_off) *value = 0;
  return result;
}

namespace {

using testing::ElementsAre;

class NetModuleTest : public NetCtlTest {
 protected:
  ~NetModuleTest() override { netTerm(); }

  // Does what netInit does, but adds the callbacks before the first step.
  void StartBoth(const SettingChanges& changes) {
    Init(changes);
    ASSERT_EQ(kroNetApctlInitHul(0x8000, 20), 0);
    int32_t id;
    ASSERT_EQ(kroNetApctlRegisterCallbackHul(StepRecorder::Record, &ap_steps_, &id), 0);
    ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
    ASSERT_EQ(kroNetApctlStartWithRetryHul(), 0);
  }

  void ExpectQuiet() {
    for (int second = 0; second < 4; ++second) ASSERT_TRUE(PassASecond(/*machines=*/2));
    EXPECT_THAT(steps_.Rest(), ElementsAre());
    EXPECT_THAT(ap_steps_.Rest(), ElementsAre());
  }

  StepRecorder ap_steps_;
};

TEST_F(NetModuleTest, StartsBothAndTakesThemDownAgain) {
  LoadSettings(StaticEthernet("10.7.0.7"));
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(netInit(), 0);
    lab::Run(
        "until ip -o a | grep -q 10.7.0.7 && ip -o a | grep -q 192.168.52.1; do sleep 0.01; done");
    EXPECT_EQ(Code(kroNetCtlConnectHul()), 0x80412187);
    EXPECT_EQ(netTerm(), 0);
    EXPECT_EQ(lab::Run("ip link show up"), "");
  }
}

TEST_F(NetModuleTest, KeepsAccessPointControlWhenNetworkControlFails) {
  Init();
  EXPECT_EQ(Code(netInit()), 0x80412182);
  int32_t state = -1;
  EXPECT_EQ(kroNetApctlGetStateHul(&state), 0);
  EXPECT_EQ(state, 0);
}

TEST_F(NetModuleTest, FollowsItsSwitches) {
  switched_off = true;
  StartBoth(StaticEthernet("10.7.0.7"));
  ASSERT_TRUE(steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x8041210d)}));
  ASSERT_TRUE(
      ap_steps_.Follow({access_point::kRequested,
                        access_point::FailedIn(KRO_NET_APCTL_STATE_APSTARTING, 0x8041298e)}));
  ExpectQuiet();
  int32_t enabled = -1;
  EXPECT_EQ(kroNetCtlGetNetFlagIntHul(&enabled), 0);
  EXPECT_EQ(enabled, 0);

  switched_off = false;
  ASSERT_TRUE(steps_.Follow({kRetried, kLinkUp, kObtained}));
  ASSERT_TRUE(
      ap_steps_.Follow({access_point::kRetried, access_point::kUp, access_point::kStarted}));

  switched_off = true;
  ASSERT_TRUE(steps_.Follow({FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x8041210d)}));
  ASSERT_TRUE(ap_steps_.Follow({access_point::FailedIn(KRO_NET_APCTL_STATE_STARTED, 0x8041298e)}));
  EXPECT_FALSE(IsUp("eth0") || IsUp("wlan1"));
  ExpectQuiet();
}

// The registry logs every question for a setting that it lacks.
TEST_F(NetModuleTest, AsksOnlyOnceForASwitchThatIsMissing) {
  StartBoth({{"NetworkEnabled", std::nullopt}, {"AccessPointInStandby", std::nullopt}});
  ASSERT_TRUE(steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x8041210d)}));
  ASSERT_TRUE(
      ap_steps_.Follow({access_point::kRequested,
                        access_point::FailedIn(KRO_NET_APCTL_STATE_APSTARTING, 0x8041298e)}));
  ExpectQuiet();
  EXPECT_LE(missing_settings_asked, 3) << "once by each thread";
}

}  // namespace
