#include "net/apctl/apctl.h"

#include "base/text.h"
#include "net/apctl/apctl_steps.h"
#include "net/apctl/settings.h"
#include "net/config/ether_control.h"
#include "net/libnet/interface_name.h"
#include "support/output.h"

namespace {

using namespace access_point;

KroNetApctlStartConf Conf(const char* ssid, int32_t security, const char* key) {
  KroNetApctlStartConf conf = {};
  base::CopyTerminated(conf.ssid, ssid);
  conf.security = security;
  base::CopyTerminated(conf.key, key);
  return conf;
}

class ApctlTest : public ControlTest {
 protected:
  ~ApctlTest() override { kroNetApctlTermHul(); }

  void Init(const SettingChanges& changes = {}) {
    LoadSettings(changes);
    ASSERT_EQ(kroNetApctlInitHul(0x8000, 20), 0);
    int32_t id;
    ASSERT_EQ(kroNetApctlRegisterCallbackHul(StepRecorder::Record, &steps_, &id), 0);
  }

  static KroNetApctlInfo Info() {
    KroNetApctlInfo info = {};
    EXPECT_EQ(kroNetApctlGetInfoHul(&info), 0);
    return info;
  }

  static bool Conflicts(KroNetInAddr address, KroNetInAddr netmask = net::Ipv4(255, 255, 255, 0)) {
    uint8_t conflict = 7;
    EXPECT_EQ(kroNetApctlCheckIpAddrConflictHul(&address, &netmask, &conflict), 0);
    return conflict != 0;
  }

  static bool ServerListens() { return !lab::Run("ss -Hlun sport = 67").empty(); }

  StepRecorder steps_;
};

TEST_F(ApctlTest, StartsAsTheSettingsSayAndStops) {
  lab::Run("ip link set wlan1 address 02:00:00:00:00:05");
  Init();
  ASSERT_EQ(kroNetApctlStartHul(), 0);
  EXPECT_EQ(Code(kroNetApctlStartHul()), 0x80412986);
  ASSERT_TRUE(steps_.Follow({kRequested, kUp, kStarted}));
  EXPECT_EQ(AddressesOf("wlan1"), "192.168.52.1/24");
  EXPECT_TRUE(ServerListens());
  KroNetApctlInfo info = Info();
  EXPECT_EQ(info.bssid, (KroNetEtherAddr{2, 0, 0, 0, 0, 5}));
  EXPECT_EQ(std::tuple(info.channel, info.security, info.dhcp_server), std::tuple(6, 6, 1));
  EXPECT_STREQ(info.ssid, "Living room");
  EXPECT_STREQ(info.address, "192.168.52.1");
  EXPECT_STREQ(info.netmask, "255.255.255.0");

  kroNetApctlStopHul();
  ASSERT_TRUE(steps_.Follow({kStopped}));
  EXPECT_FALSE(IsUp("wlan1") || ServerListens());
  EXPECT_EQ(AddressesOf("wlan1"), "");
  EXPECT_EQ(Code(kroNetApctlGetInfoHul(&info)), 0x8041298f);
}

TEST_F(ApctlTest, RunsWithoutAServerAndOnAnotherChannelThanOneThatIsRefused) {
  Init();
  KroNetApctlStartConf conf = Conf("Open", 0, "");
  conf.channel = 15;
  ASSERT_EQ(kroNetApctlStartConfHul(&conf), 0);
  ASSERT_TRUE(steps_.Follow({kRequested, kUp, kStarted}));
  EXPECT_EQ(std::tuple(Info().channel, Info().dhcp_server), std::tuple(1, 0));
  EXPECT_FALSE(ServerListens());
  kroNetApctlTermHul();
  EXPECT_TRUE(steps_.Follow({kStopped}));
}

TEST_F(ApctlTest, RefusesWrongCallsAndSettings) {
  EXPECT_EQ(Code(kroNetApctlRestartHul()), 0x80412981);
  Init({{"AccessPointKey", "short"}});
  EXPECT_EQ(Code(kroNetApctlInitHul(0x8000, 20)), 0x80412982);
  EXPECT_EQ(Code(kroNetApctlStartConfHul(nullptr)), 0x80412983);
  int32_t refusal = 0;
  const std::string log = CapturedOutput([&] { refusal = kroNetApctlStartWithRetryHul(); });
  EXPECT_EQ(Code(refusal), 0x80412988);
  EXPECT_THAT(log, testing::HasSubstr("refuses the setting AccessPointKey:"));
  const std::pair<KroNetApctlStartConf, uint32_t> kCases[] = {
      {Conf("", 2, ""), 0x8041298b},
      {Conf("a", 2, "12345678"), 0x80412987},
      {Conf("a", 7, "12345678"), 0x80412987},
      {Conf("a", 1, "123456789"), 0x80412988},
      {Conf("a", 1, "123456789x"), 0x80412193}};
  for (const auto& [conf, error] : kCases) EXPECT_EQ(Code(kroNetApctlStartConfHul(&conf)), error);

  int32_t id = 0;
  int32_t result = 0;
  while (result == 0) result = kroNetApctlRegisterCallbackHul(StepRecorder::Record, &steps_, &id);
  EXPECT_EQ(Code(result), 0x80412984);
  EXPECT_EQ(id, 15);
  EXPECT_EQ(Code(kroNetApctlUnregisterCallbackHul(-1)), 0x80412985);
  EXPECT_EQ(Code(kroNetApctlUnregisterCallbackHul(16)), 0x80412985);
}

TEST(ApctlSettings, TellTheDriverWhichKindOfWpa) {
  for (const auto& [security, drivers] : {std::pair(1, 1u), {3, 2}, {4, 2}, {5, 4}, {6, 4}}) {
    platform::WifiAccessPointSettings settings;
    ASSERT_EQ(net::apctl::_kro_net_apctl_set_wifi_setting(Conf("a", security, "thirteen char"),
                                                          &settings),
              0);
    EXPECT_EQ(settings.credentials.security, drivers) << security;
  }
}

TEST_F(ApctlTest, ComesBackAfterFailuresInRetryMode) {
  Init();
  ASSERT_EQ(kroNetApctlStartWithRetryHul(), 0);
  ASSERT_TRUE(steps_.Follow({kRequested, kUp, kStarted}));
  lab::Await("ip link show wlan1 | grep -q 'state UP'");
  // Makes the platform look at all interfaces, so that it knows the link that is about to be lost.
  kroNetConfigEtherPostPlugInOutEvent(KRO_NET_IF_ETH0);
  lab::Run("ip -n world link set sta0 down");
  ASSERT_TRUE(
      steps_.Follow({FailedIn(KRO_NET_APCTL_STATE_STARTED, 0x80412992), kRetried, kUp, kStarted}));

  lab::Run("ip link delete wlan1");
  ASSERT_TRUE(steps_.Follow({FailedIn(KRO_NET_APCTL_STATE_STARTED, 0x804101a4), kRetried,
                             FailedIn(KRO_NET_APCTL_STATE_APSTARTING, 0x80411302)}));
  const KroNetApctlInfo info = Info();
  EXPECT_EQ(std::tuple(info.bssid, info.channel, info.address[0]),
            std::tuple(KroNetEtherAddr{}, 1, '\0'));
  lab::Run("ip link add wlan1 type veth peer name sta0 netns world");
  EXPECT_TRUE(steps_.Reach(kStarted));
  EXPECT_TRUE(ServerListens());
}

TEST_F(ApctlTest, YieldsItsSubnetToTheConnection) {
  Init();
  EXPECT_FALSE(Conflicts(0, 0)) << "it has no address yet";
  ASSERT_EQ(kroNetApctlStartWithRetryHul(), 0);
  ASSERT_TRUE(steps_.Follow({kRequested, kUp, kStarted}));
  EXPECT_FALSE(Conflicts(net::Ipv4(192, 168, 53, 7)));
  EXPECT_EQ(AddressesOf("wlan1"), "192.168.52.1/24");
  EXPECT_TRUE(Conflicts(net::Ipv4(192, 168, 52, 7)));
  EXPECT_EQ(AddressesOf("wlan1"), "");

  const std::pair<const char*, const char*> kCases[] = {
      {"ip address add 192.168.52.7/24 dev wlan0", "192.168.53.1/24"},
      {"ip address add 10.0.0.5/8 dev eth0", "192.168.52.1/24"},
      {"ip address flush eth0; ip address add 192.168.52.20/24 dev eth0", "192.168.53.1/24"},
  };
  for (const auto& [change, address] : kCases) {
    lab::Run(change);
    kroNetApctlRestartHul();
    ASSERT_TRUE(steps_.Follow({kStoppedForRestart, kRetried, kUp, kStarted}));
    EXPECT_EQ(AddressesOf("wlan1"), address) << change;
  }
}

}  // namespace
