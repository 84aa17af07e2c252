// Tests connections with every device and method, and how they end.

#include <thread>

#include "net/libnet/interface_name.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/netctl/netctl_fixture.h"
#include "net/netctl/ryx_callback.h"
#include "platform/clock.h"
#include "platform/net/interface_events.h"
#include "support/descriptor_shortage.h"
#include "support/eventually.h"
#include "support/other_router.h"
#include "support/output.h"
#include "support/scripted_pppd.h"

namespace {

using namespace std::chrono_literals;
using testing::AnyOf;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr Step kLinkRestored = {KRO_NET_CTL_STATE_CONNECTING, KRO_NET_CTL_STATE_IPOBTAINED,
                                KRO_NET_CTL_CAUSE_LINK_UP};

class ConnectionTest : public NetCtlTest {
 protected:
  // Returns the address, the netmask, the default route and the two DNS servers.
  static std::vector<std::string> Addresses() {
    return {Text(14), Text(15), Text(16), Text(17), Text(18)};
  }

  static void ExpectNothingLeft(const std::string& interface) {
    EXPECT_FALSE(IsUp(interface));
    EXPECT_EQ(AddressesOf(interface), "");
    EXPECT_EQ(lab::Run("ip route"), "");
    KroNetDnsInfo dns;
    EXPECT_EQ(kroNetGetDnsInfo(&dns, 0), 0);
  }

  // Connects, and replaces the router at the other end of the link while the link is lost.
  void MoveToAnotherNetwork(const char* device, const std::string& world_end,
                            const std::vector<Step>& after_loss,
                            const std::vector<Step>& after_return) {
    Init({{"NetworkDevice", device}});
    ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
    lab::Run("ip -n world address flush dev " + world_end);
    lab::Run("ip -n world address add 10.9.0.1/24 dev " + world_end);
    const OtherRouter router("10.9.0.60");
    lab::Run("ip -n world link set " + world_end + " down");
    ASSERT_TRUE(steps_.Follow(after_loss));
    lab::Run("ip -n world link set " + world_end + " up");
    ASSERT_TRUE(steps_.Follow(after_return));
    EXPECT_EQ(Text(KRO_NET_CTL_INFO_IP_ADDRESS), "10.9.0.60");
  }

  static std::string DhcpLog() { return lab::Run("grep 'DHCP[A-Z]*(' /run/router.log"); }
};

TEST_F(ConnectionTest, OverEthernetWithDhcp) {
  Init({{"EthernetMtu", "1400"},
        {"EthernetDhcpHostName", "console"},
        {"EthernetProxyEnabled", "1"},
        {"EthernetProxyServer", "proxy.lab"},
        {"EthernetProxyPort", "0x18080"}});
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  EXPECT_EQ(AddressesOf("eth0"), "10.7.0.50/24");
  EXPECT_THAT(DhcpLog(), HasSubstr("10.7.0.50 02:00:00:00:00:01 console"));
  EXPECT_THAT(Addresses(),
              ElementsAre("10.7.0.50", "255.255.255.0", "10.7.0.1", "10.7.0.1", "0.0.0.0"));

  const std::pair<int32_t, int64_t> kNumbers[] = {
      {0, 0x80412106}, {1, 0},  {3, 1400}, {4, 1},  {5, 0x80412109},  {7, 0x80412109},
      {8, 0x80412109}, {11, 0}, {19, 1},   {23, 0}, {22, 0x80412106}, {24, 0x80412106}};
  for (const auto& [code, number] : kNumbers) EXPECT_EQ(Number(code), number) << code;
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_DHCP_HOST_NAME, 256), "console");
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_PROXY_SERVER, 256), "proxy.lab");
  uint16_t port_and_more[2] = {1, 1};
  EXPECT_EQ(kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_PROXY_PORT, port_and_more), 0);
  EXPECT_THAT(port_and_more, ElementsAre(0x8080, 1));
  KroNetEtherAddr own;
  EXPECT_EQ(kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_ETHER_ADDR, &own), 0);
  EXPECT_EQ(own, (KroNetEtherAddr{2, 0, 0, 0, 0, 1}));
  KroNetCtlIfStat statistics = {};
  EXPECT_EQ(kroNetCtlGetIfStatHul(&statistics), 0);
  EXPECT_GT(std::min(statistics.sent_bytes, statistics.received_bytes), 600u);

  ASSERT_TRUE(Disconnects());
  ExpectNothingLeft("eth0");
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_IP_ADDRESS), "80412108");
  EXPECT_THAT(DhcpLog(), Not(HasSubstr("DHCPRELEASE")));
}

TEST_F(ConnectionTest, ARenewalMayBringOtherSettings) {
  Init();
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  const OtherRouter router("10.7.0.50", "--dhcp-option=option:dns-server,10.7.0.9");
  platform::PassTime(60s);
  EXPECT_TRUE(steps_.Follow({{KRO_NET_CTL_STATE_IPOBTAINED, KRO_NET_CTL_STATE_IPOBTAINED,
                              KRO_NET_CTL_CAUSE_IP_OBTAINED}}));
  EXPECT_THAT(Addresses(),
              ElementsAre("10.7.0.50", "255.255.255.0", "10.7.0.1", "10.7.0.9", "0.0.0.0"));
}

TEST_F(ConnectionTest, WithAStaticAddress) {
  SettingChanges settings = StaticEthernet("10.7.0.7");
  settings.insert({{"EthernetMtu", "0"},
                   {"EthernetDefaultRoute", "10.7.0.1"},
                   {"EthernetPrimaryDns", "10.7.0.2"},
                   {"EthernetSecondaryDns", "10.7.0.3"}});
  lab::Run("ip link set eth0 mtu 1300");
  lab::Run(
      "ip -n world link set ap0 down; ip link set wlan0 up; ip address add 10.6.0.9/24 dev wlan0");
  Init(settings);
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  EXPECT_EQ(AddressesOf("wlan0"), "10.6.0.9/24") << "set by the host";
  lab::Run("ip -n world link set ap0 up; ip address flush dev wlan0");
  EXPECT_THAT(Addresses(),
              ElementsAre("10.7.0.7", "255.255.255.0", "10.7.0.1", "10.7.0.2", "10.7.0.3"));
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_MTU), 1500);
  EXPECT_THAT(lab::Run("ip route"), HasSubstr("224.0.0.0/4 dev eth0"));
  ASSERT_TRUE(Disconnects());
  ExpectNothingLeft("eth0");

  KroNetCtlConnectConf bare = WifiConf("Cafe", 0, "");
  base::CopyTerminated(bare.secondary_dns, "10.8.0.3");
  lab::Run(
      "ip -n world link set srv0 down; ip link set eth0 up; ip address add 10.8.0.9/24 dev eth0");
  ASSERT_TRUE(Connects(kroNetCtlConnectConfHul(&bare)));
  EXPECT_EQ(AddressesOf("eth0"), "") << "left by an earlier process";
  EXPECT_THAT(Addresses(),
              ElementsAre("10.8.0.7", "255.255.255.0", "0.0.0.0", "0.0.0.0", "0.0.0.0"));
}

TEST_F(ConnectionTest, SetsItsInterfaceUpAgainWhileItWaitsForACable) {
  lab::Run("ip -n world link set srv0 down");
  Init();
  ASSERT_EQ(kroNetCtlConnectHul(), 0);
  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(Eventually([] { return IsUp("eth0"); }));
    lab::Run("ip link set eth0 down");
  }
  lab::Run("ip -n world link set srv0 up");
  EXPECT_TRUE(steps_.Follow({kRequested, kLinkUp}));
}

// The event comes only once. If it were lost, nobody would notice that the cable was pulled.
TEST_F(ConnectionTest, HeedsACableEventThatItCouldNotReadAtFirst) {
  Init(StaticEthernet("10.7.0.7"));
  ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
  const int32_t eth0 = kroNetGetNameToIndex(KRO_NET_IF_ETH0);
  {
    const DescriptorShortage shortage;
    platform::PostInterfaceEvents(eth0, platform::kEthernetLinkEvent);
    ASSERT_TRUE(AwaitTimedWait(500ms, 1s)) << "the second look";
  }
  ASSERT_TRUE(steps_.Follow({kReplugged}));
}

TEST_F(ConnectionTest, WaitsForACableAndThenForAServer) {
  lab::Run("ip -n world link set srv0 down; kill $(cat /run/router.pid)");
  Init();
  ASSERT_EQ(kroNetCtlConnectHul(), 0);
  ASSERT_TRUE(steps_.Follow({kRequested}));
  ASSERT_TRUE(steps_.MachineRests());
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_LINK), 0);
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_ETHER_ADDR), "80412108");
  ASSERT_TRUE(Disconnects(KRO_NET_CTL_STATE_CONNECTING));

  ASSERT_EQ(kroNetCtlConnectHul(), 0);
  lab::Run("ip -n world link set srv0 up");
  ASSERT_TRUE(steps_.Follow({kRequested, kLinkUp}));
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_IP_ADDRESS), "80412109");
  lab::Run("ip -n world link set srv0 down");
  ASSERT_TRUE(steps_.Follow({LinkLostIn(KRO_NET_CTL_STATE_IPOBTAINING)}));
  lab::Run("ip -n world link set srv0 up");
  ASSERT_TRUE(steps_.Follow({kLinkUp}));
  ASSERT_TRUE(Disconnects(KRO_NET_CTL_STATE_IPOBTAINING));
  ExpectNothingLeft("eth0");
}

TEST_F(ConnectionTest, FollowsAnInterfaceThatComesAndGoes) {
  const std::string make = "ip link add eth0 type veth peer name srv0 netns world";
  const std::string plug_in = "ip -n world link set srv0 up";
  lab::Run("ip link delete eth0");
  Init(StaticEthernet("10.7.0.7"));
  ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
  ASSERT_TRUE(steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x80411302)}));

  // The interface is replaced while the connection waits for its cable.
  lab::Run(make);
  lab::Await("ip link show eth0 up | grep -q eth0");
  lab::Run("ip link delete eth0; " + make + "; " + plug_in);
  ASSERT_TRUE(steps_.Reach(kObtained));

  lab::Run("ip link delete eth0");
  const std::vector<Step> end = steps_.Next(1);
  // A deletion first takes the link down, which may be noticed separately.
  ASSERT_THAT(end,
              ElementsAre(AnyOf(FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x804101a4), kUnplugged)));
  lab::Run(make + "; " + plug_in);
  EXPECT_TRUE(steps_.Reach(kObtained));
}

TEST_F(ConnectionTest, ObtainsANewLeaseAfterLosingOne) {
  Init({{"EthernetDnsMode", "1"}, {"EthernetPrimaryDns", "10.7.0.9"}});
  ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_PRIMARY_DNS), "10.7.0.9");
  lab::Run("kill -STOP $(cat /run/router.pid)");
  platform::PassTime(121s);
  ASSERT_TRUE(steps_.Follow({FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x80411504)}));
  lab::Run("kill -CONT $(cat /run/router.pid)");
  EXPECT_TRUE(steps_.Follow({kRetried, kLinkUp, kObtained}));
}

TEST_F(ConnectionTest, OverWifiKeepsItsLeaseWhileTheLinkIsLost) {
  Init({{"NetworkDevice", "1"}});
  Inbox<int32_t> reports;
  const auto report = [](KroNetCtlRyxCallbackEvent event, void* inbox) {
    static_cast<Inbox<int32_t>*>(inbox)->Put(event.eventType);
  };
  int32_t handle;
  ASSERT_EQ(kroNetCtlRegisterCallbackRyx(report, &reports, &handle), 0);
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  EXPECT_THAT(reports.Next(2), ElementsAre(2, 3));
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_SSID, 33), "Home");
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_WIFI_SECURITY), 6);
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_RSSI_DBM), -48);
  EXPECT_EQ(Number<uint8_t>(KRO_NET_CTL_INFO_RSSI_PERCENTAGE), 100);
  EXPECT_EQ(Number<uint8_t>(KRO_NET_CTL_INFO_CHANNEL), 1);
  KroNetEtherAddr bssid;
  EXPECT_EQ(kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_BSSID, &bssid), 0);
  EXPECT_EQ(bssid, (KroNetEtherAddr{2, 0, 0x5e, 0, 0, 1}));

  lab::Run("ip -n world link set ap0 down");
  ASSERT_TRUE(steps_.Follow({LinkLostIn(KRO_NET_CTL_STATE_IPOBTAINED)}));
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_LINK), 0);
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_WIFI_SECURITY), 2) << "the settings', while not joined";
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_IP_ADDRESS), "10.8.0.50");
  lab::Run("ip -n world link set ap0 up");
  ASSERT_TRUE(steps_.Follow({kLinkRestored}));
  lab::AwaitLink("ap0");
  lab::Run("ping -c1 10.8.0.1");
  EXPECT_THAT(lab::Run("ip route"), HasSubstr("default via 10.8.0.1"));
  EXPECT_TRUE(Eventually([] { return lab::Run("grep -c DHCPACK /run/router.log") == "2\n"; }))
      << "DHCP has asked whether the lease holds";
  EXPECT_TRUE(steps_.MachineRests());
  EXPECT_THAT(steps_.Rest(), ElementsAre());
  EXPECT_THAT(reports.Rest(), ElementsAre());

  std::filesystem::remove(device_.folder() / "access_points");
  lab::Run("ip -n world link set ap0 down");
  EXPECT_TRUE(steps_.Follow({LinkLostIn(KRO_NET_CTL_STATE_IPOBTAINED),
                             FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x80412116)}));
  ExpectNothingLeft("wlan0");
  EXPECT_THAT(reports.Next(1), ElementsAre(1));
  kroNetCtlTermHul();
}

TEST_F(ConnectionTest, TakesANewAddressWhenItsCableLeadsToAnotherRouter) {
  MoveToAnotherNetwork("0", "srv0", {kUnplugged, kRetried}, {kLinkUp, kObtained});
}

TEST_F(ConnectionTest, TakesANewAddressWhenItsAccessPointLeadsToAnotherRouter) {
  MoveToAnotherNetwork("1", "ap0", {LinkLostIn(KRO_NET_CTL_STATE_IPOBTAINED)},
                       {kLinkRestored, FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x80411504), kRetried,
                        kLinkUp, kObtained});
}

TEST_F(ConnectionTest, OverWifiTakesNoLossFromBeforeTheJoinForANewOne) {
  Init();
  const KroNetCtlConnectConf conf = WifiConf("Cafe", 0, "");
  ASSERT_TRUE(Connects(kroNetCtlConnectConfHul(&conf)));
  static constexpr auto kLose = [] {
    platform::PostInterfaceEvents(kroNetGetNameToIndex(KRO_NET_IF_WLAN0),
                                  platform::kStationLinkLost);
  };
  const auto lose_again = [](int32_t, int32_t, int32_t cause, int32_t, int32_t, void*) {
    if (cause == KRO_NET_CTL_CAUSE_LINK_LOST) kLose();
  };
  int32_t id;
  ASSERT_EQ(kroNetCtlRegisterCallbackHul(lose_again, nullptr, &id), 0);
  kLose();
  ASSERT_TRUE(steps_.Follow({LinkLostIn(KRO_NET_CTL_STATE_IPOBTAINED), kLinkRestored}));
  ASSERT_TRUE(steps_.MachineRests());
  EXPECT_TRUE(Disconnects());
}

TEST_F(ConnectionTest, OverWifiNeedsTheNetworkAndItsKey) {
  Init();
  const std::pair<KroNetCtlConnectConf, uint32_t> kCases[] = {
      {WifiConf("Home", 2, "not the key"), 0x80411603},
      {WifiConf("Nowhere", 0, ""), 0x80411601},
      {WifiConf("Home", 2, "not the key either"), 0x80411603},
  };
  std::vector<testing::AssertionResult> failures;
  const std::string log = CapturedOutput([&] {
    for (const auto& [conf, error] : kCases) {
      kroNetCtlConnectConfHul(&conf);
      failures.push_back(
          steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, error)}));
    }
  });
  for (const auto& failure : failures) EXPECT_TRUE(failure);
  EXPECT_EQ(log,
            "\n*** network error happened: 0x80411603 ***\n"
            "\n*** network error happened: 0x80411601 ***\n")
      << "each error once";
  ExpectNothingLeft("wlan0");
}

TEST_F(ConnectionTest, ByAossTakesTheFirstNetworkThatAnEntryNames) {
  Init({{"NetworkDevice", "1"},
        {"WifiMode", "1"},
        {"Aoss1Ssid", "Upstairs"},
        {"Aoss1Key", "wrong"},
        {"Aoss3Ssid", "Upstairs"},
        {"Aoss3Key", "another household"},
        {"Aoss4Ssid", "Cafe"},
        {"Aoss4Key", "comes later in the scan"}});
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_SSID, 33), "Upstairs");
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_WIFI_MODE), 1);
  ASSERT_TRUE(Disconnects());

  std::ofstream(device_.folder() / "access_points") << "02:00:5e:00:00:02 6 -63 none Up\n";
  ASSERT_EQ(kroNetCtlConnectHul(), 0);
  EXPECT_TRUE(steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x80412197)}));
  EXPECT_FALSE(IsUp("wlan0"));

  std::ofstream(device_.folder() / "access_points")
      << "02:00:5e:00:00:02 6 -63 wpa \"another key\" Upstairs\n"
         "02:00:5e:00:00:03 11 -81 wpa2 \"comes later in the scan\" Cafe\n";
  ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
  EXPECT_TRUE(steps_.Reach(kObtained)) << "the next network, if the first one can't be joined";
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_SSID, 33), "Cafe");
  ASSERT_TRUE(Disconnects());

  for (const char* reason : {"it may be back", "a lost link is no refusal"}) {
    std::ofstream(device_.folder() / "access_points")
        << "02:00:5e:00:00:02 6 -63 wpa \"another household\" Upstairs\n"
           "02:00:5e:00:00:03 11 -81 wpa2 \"comes later in the scan\" Cafe\n";
    lab::Run("ip -n world link set ap0 up");
    ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
    EXPECT_EQ(Text(KRO_NET_CTL_INFO_SSID, 33), "Upstairs") << reason;
    std::filesystem::remove(device_.folder() / "access_points");
    lab::Run("ip -n world link set ap0 down");
    ASSERT_TRUE(steps_.Follow({LinkLostIn(KRO_NET_CTL_STATE_IPOBTAINED),
                               FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x80412116)}));
  }
}

TEST_F(ConnectionTest, OverPppoe) {
  const ScriptedPppd pppd(device_.folder());
  pppd.Write("connect; await hang_up; exit 16");
  Init({{"EthernetIpMethod", "2"},
        {"EthernetMtu", "1454"},
        {"EthernetPppoeUser", "anna"},
        {"EthernetPppoePassword", "a secret"}});
  ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
  EXPECT_THAT(Addresses(),
              ElementsAre("10.9.0.2", "255.255.255.255", "10.9.0.1", "10.9.0.3", "10.9.0.4"));
  EXPECT_EQ(Text(KRO_NET_CTL_INFO_PPPOE_USER, 128), "anna");
  EXPECT_EQ(pppd.Read("password"), "a secret");
  EXPECT_THAT(pppd.Read("arguments"), HasSubstr("\nmtu\n1454\n"));
  EXPECT_THAT(lab::Run("ip link show eth0"), HasSubstr("mtu 1500"));

  std::filesystem::remove(device_.folder() / "pppd");  // the running one keeps its script
  pppd.Write("connect; stay");
  pppd.Tell("hang_up");
  ASSERT_TRUE(steps_.Follow(
      {FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x80411413), kRetried, kLinkUp, kObtained}));
  ASSERT_TRUE(Disconnects());
  EXPECT_EQ(pppd.Read("ended"), "\n");
  ExpectNothingLeft("eth0");
}

// The calls of the hooks, with the interface's address at that time.
Inbox<std::string> hook_calls;

TEST_F(ConnectionTest, LetsTheAccessPointYieldBeforeItTakesAnAddress) {
  constexpr KroNetCtlApctlHooks kHooks = {
      [](const KroNetInAddr* address, const KroNetInAddr* netmask, uint8_t* conflict) {
        EXPECT_EQ(*address, net::Ipv4(10, 7, 0, 50));
        EXPECT_EQ(*netmask, net::Ipv4(255, 255, 255, 0));
        const std::string present = AddressesOf("eth0");
        *conflict = present.empty();
        hook_calls.Put("check " + present);
        return 0;
      },
      [] {
        hook_calls.Put("restart " + AddressesOf("eth0"));
        return 0;
      }};
  for (const SettingChanges& settings : {SettingChanges(), StaticEthernet("10.7.0.50")}) {
    Init(settings, &kHooks);
    ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
    EXPECT_THAT(hook_calls.Rest(),
                ElementsAre("check ", "check 10.7.0.50/24", "restart 10.7.0.50/24"));
    ASSERT_TRUE(Disconnects());
    kroNetCtlTermHul();
  }
}

class RyxCallbackTest : public NetCtlTest {
 protected:
  ~RyxCallbackTest() override { kroNetCtlTermHul(); }

  uint32_t Register() { return Code(kroNetCtlRegisterCallbackRyx(Record, &events_, &handle_)); }

  static void Record(KroNetCtlRyxCallbackEvent event, void* events) {
    std::ostringstream text;
    text << event.eventType << " " << std::hex << event.errorCode << " " << event.ipAddress;
    static_cast<Inbox<std::string>*>(events)->Put(text.str());
  }

  Inbox<std::string> events_;
  int32_t handle_ = 0;
};

TEST_F(RyxCallbackTest, HasOneClient) {
  EXPECT_EQ(Register(), 0x80412181);
  Init();
  EXPECT_EQ(Code(kroNetCtlUnregisterCallbackRyx(1)), 0x80412104) << "the failure has left nothing";
  EXPECT_EQ(Code(kroNetCtlRegisterCallbackRyx(nullptr, nullptr, &handle_)), 0x80412184);
  EXPECT_EQ(Register(), 0u);
  EXPECT_EQ(handle_, 1);
  EXPECT_EQ(Register(), 0x80412103);
  EXPECT_EQ(Code(kroNetCtlUnregisterCallbackRyx(2)), 0x80412104);
  EXPECT_EQ(kroNetCtlUnregisterCallbackRyx(1), 0);
  EXPECT_EQ(Register(), 0u);
}

TEST_F(RyxCallbackTest, TellsOfTheEndOnlyAfterAnAddress) {
  Init(StaticEthernet("10.7.0.7"));
  ASSERT_EQ(Register(), 0u);
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  ASSERT_TRUE(Disconnects());
  ASSERT_TRUE(Disconnects(KRO_NET_CTL_STATE_DISCONNECTED));
  ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
  lab::Run("ip -n world link set srv0 down");
  ASSERT_TRUE(steps_.Follow({kUnplugged, kRetried}));
  kroNetCtlTermHul();
  EXPECT_THAT(events_.Rest(), ElementsAre("2 0 ", "3 0 10.7.0.7", "1 8041210e ",  //
                                          "2 0 ", "3 0 10.7.0.7", "1 80412115 "));
}

TEST_F(RyxCallbackTest, TellsOfAnAddressThatCameBeforeTheClient) {
  Init(StaticEthernet("10.7.0.7"));
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  ASSERT_EQ(Register(), 0u);
  ASSERT_TRUE(Disconnects());
  kroNetCtlTermHul();
  EXPECT_THAT(events_.Rest(), ElementsAre("3 0 10.7.0.7", "1 8041210e "));
}

// This is for the thread sanitizer: the client must be complete before the state thread can see it.
TEST_F(RyxCallbackTest, MayComeAndGoWhileStepsAreMade) {
  Init();
  const KroNetCtlConnectConf conf = WifiConf("Cafe", 0, "");
  const std::jthread client([this](std::stop_token stop) {
    for (; !stop.stop_requested(); std::this_thread::sleep_for(100us)) {
      kroNetCtlUnregisterCallbackRyx(handle_);
      EXPECT_EQ(Register(), 0u);
    }
  });
  for (int round = 0; round < 5; ++round) {
    ASSERT_TRUE(Connects(kroNetCtlConnectConfHul(&conf)));
    ASSERT_TRUE(Disconnects());
  }
}

}  // namespace
