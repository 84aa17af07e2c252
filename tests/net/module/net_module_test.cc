// Tests both state machines together, and the settings that switch them on.

#include "net/module/net_module.h"

#include "net/apctl/apctl_steps.h"
#include "net/netctl/netctl_fixture.h"
#include "platform/clock.h"

namespace {

using testing::ElementsAre;

class NetModuleTest : public NetCtlTest {
 protected:
  ~NetModuleTest() override { netTerm(); }

  StepRecorder ap_steps_;
};

TEST_F(NetModuleTest, StartsBothAndTakesThemDownAgain) {
  LoadSettings(StaticEthernet("10.7.0.7"));
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(netInit(), 0);
    lab::Await("ip -o a | grep -q 10.7.0.7 && ip -o a | grep -q 192.168.52.1");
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

TEST_F(NetModuleTest, DoesNothingWhileTheSettingsSwitchItOff) {
  const SettingChanges kCases[] = {
      {{"NetworkInStandby", "0"}, {"AccessPointEnabled", "0"}},
      {{"NetworkEnabled", std::nullopt}, {"AccessPointInStandby", std::nullopt}},
  };
  for (const SettingChanges& settings : kCases) {
    Init(settings);
    ASSERT_EQ(kroNetApctlInitHul(0x8000, 20), 0);
    int32_t id;
    ASSERT_EQ(kroNetApctlRegisterCallbackHul(StepRecorder::Record, &ap_steps_, &id), 0);
    ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
    ASSERT_EQ(kroNetApctlStartWithRetryHul(), 0);
    ASSERT_TRUE(steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x8041210d)}));
    ASSERT_TRUE(
        ap_steps_.Follow({access_point::kRequested,
                          access_point::FailedIn(KRO_NET_APCTL_STATE_APSTARTING, 0x8041298e)}));
    int32_t enabled = -1;
    kroNetCtlGetNetFlagIntHul(&enabled);
    EXPECT_NE(enabled, 1);
    for (int look = 0; look < 2; ++look) {
      EXPECT_TRUE(steps_.MachineRests() && ap_steps_.MachineRests());
      platform::PassTime(std::chrono::hours(1));
    }
    EXPECT_THAT(steps_.Rest(), ElementsAre());
    EXPECT_THAT(ap_steps_.Rest(), ElementsAre());
    netTerm();
  }
}

}  // namespace
