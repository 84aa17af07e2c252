// The client with a real server, the lab's router.

#include "net/dhcp/client_fixture.h"
#include "platform/clock.h"
#include "support/other_router.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr char kBroadcast[] = "0.0.0.0:68 > 255.255.255.255:67";
constexpr char kToRouter[] = "10.7.0.50:68 > 10.7.0.1:67";
const std::string kLastOptions = " 3d0701020000000001 3c044b583900 ff";

class RouterTest : public ClientTest {
 protected:
  void Bind() {
    ASSERT_EQ(Start(), 0);
    ASSERT_TRUE(events_.Await("7 0"));
    wire_.TakeAll();
  }

  static bool RouterLogs(const std::string& text) {
    return Eventually([&] { return lab::Run("cat /run/router.log").find(text) != text.npos; });
  }
};

// Checks that the message has these fields and options, and zeros everywhere else.
void ExpectMessage(const Packet& packet, const std::string& client, const std::string& options) {
  Bytes expected = Datagram({.xid = packet.xid(), .client = client}, options + kLastOptions);
  expected.resize(300);
  EXPECT_EQ(base::ToHex(packet.datagram), base::ToHex(expected));
}

TEST_F(RouterTest, ALeaseIsObtainedAndTakenBack) {
  ASSERT_EQ(Start(), 0);
  const Packet discover = wire_.Await();
  EXPECT_EQ(discover.route, kBroadcast);
  EXPECT_NE(discover.xid(), 0u);
  ExpectMessage(discover, "0.0.0.0", "350101");

  const Packet request = wire_.Await();
  EXPECT_EQ(request.route, kBroadcast);
  EXPECT_EQ(request.xid(), discover.xid());
  ExpectMessage(request, "0.0.0.0", "350103 32040a070032 36040a070001 370401030f06");

  const Packet probe = wire_.Await();
  EXPECT_EQ(probe.what, "who has 10.7.0.50, tell 0.0.0.0");
  EXPECT_EQ(probe.to_hardware, "ffffffffffff");

  ASSERT_TRUE(events_.Await("7 0"));
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24");
  EXPECT_THAT(Routes(), HasSubstr("default via 10.7.0.1 dev eth0"));
  EXPECT_THAT(Routes(), HasSubstr("224.0.0.0/4 dev eth0"));
  EXPECT_EQ(DnsServers(), "10.7.0.1 0.0.0.0");
  EXPECT_THAT(Info(), testing::FieldsAre(3, 120, 0x0a070001, 0x0a070032, 0xffffff00));
  EXPECT_THAT(AutoipInfo(), testing::FieldsAre(3, 0, 0));

  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(events_.Take(), "1");
  EXPECT_THAT(wire_.TakeAll(), ElementsAre());
  EXPECT_EQ(Addresses("eth0"), "");
  EXPECT_EQ(Routes(), "");
  EXPECT_EQ(DnsServers(), "0.0.0.0 0.0.0.0");
}

TEST_F(RouterTest, TheServerHearsOfTheRelease) {
  parameters_.flags = 0;
  Bind();
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  const Packet release = wire_.Take();
  EXPECT_EQ(release.route, kToRouter);
  ExpectMessage(release, "10.7.0.50", "350107 36040a070001");
  EXPECT_TRUE(RouterLogs("DHCPRELEASE(srv0) 10.7.0.50 02:00:00:00:00:01"));
}

TEST_F(RouterTest, AnAddressInUseIsDeclined) {
  AddHost("10.7.0.50/24");
  ASSERT_EQ(Start(), 0);
  ASSERT_TRUE(events_.Await("5:80411503"));
  EXPECT_EQ(Addresses("eth0"), "");
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_THAT(events_.Take(), Not(HasSubstr("7")));

  const Packet discover = wire_.Take();
  EXPECT_EQ(wire_.Take().what, "REQUEST");
  EXPECT_EQ(wire_.Take().what, "who has 10.7.0.50, tell 0.0.0.0");
  const Packet decline = wire_.Take();
  EXPECT_EQ(decline.route, kBroadcast);
  ExpectMessage(decline, "0.0.0.0", "350104 32040a070032 36040a070001");
  const Packet again = wire_.Take();
  EXPECT_EQ(again.what, "DISCOVER");
  EXPECT_NE(again.xid(), discover.xid());
  EXPECT_TRUE(RouterLogs("DHCPDECLINE(switch) 10.7.0.50"));
}

TEST_F(RouterTest, TheLeaseIsRenewedWhateverTheTimeOfDay) {
  Bind();
  uint32_t last_xid = 0;
  for (const int64_t time_of_day : {1'000, 2'000'000'000, 5}) {
    platform::SetRealTime({time_of_day, 0});
    wire_.Pass(20s);
    EXPECT_EQ(events_.Take(), "");
    wire_.Pass(40s);
    const Packet renewal = wire_.Await();
    EXPECT_EQ(renewal.route, kToRouter);
    ExpectMessage(renewal, "10.7.0.50", "350103");
    EXPECT_NE(renewal.xid(), std::exchange(last_xid, renewal.xid()));
    ASSERT_TRUE(events_.Await("3 2"));
    EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_BOUND);
  }
}

TEST_F(RouterTest, AServerThatHasMissedTheRenewalAnswersTheRebinding) {
  Bind();
  lab::Run("ip neighbour replace 10.7.0.1 lladdr 02:00:00:00:00:77 dev eth0");
  wire_.Pass(60s);
  wire_.Pass(45s);
  ASSERT_TRUE(events_.Await("3 3 4 2"));
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_BOUND);
}

TEST_F(RouterTest, TheLeaseOfADeadServerRunsOut) {
  ASSERT_EQ(Start(), 0);
  wire_.Await();
  wire_.Await();
  const Packet probe = wire_.Await();
  ASSERT_TRUE(events_.Await("7 0"));
  KillRouter();

  // T1 is 60 s and T2 105 s; each is repeated halfway to the next.
  const Packet renewal = wire_.Next(70s, 500ms);
  EXPECT_TRUE(Follows(probe, renewal, 60s, 70s));
  EXPECT_EQ(renewal.route, kToRouter);
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_RENEWING);
  const Packet second_renewal = wire_.Next(30s, 500ms);
  EXPECT_TRUE(Follows(renewal, second_renewal, 22500ms, 22500ms));
  EXPECT_EQ(second_renewal.route, kToRouter);

  const Packet rebinding = wire_.Next(30s, 500ms);
  EXPECT_TRUE(Follows(renewal, rebinding, 44s, 46s));
  EXPECT_EQ(rebinding.route, kBroadcast);
  ExpectMessage(rebinding, "10.7.0.50", "350103");
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_REBINDING);
  EXPECT_TRUE(Follows(rebinding, wire_.Next(10s, 500ms), 7500ms, 7500ms));

  const Packet discover = wire_.Next(10s, 500ms);
  EXPECT_EQ(discover.what, "DISCOVER");
  EXPECT_TRUE(Follows(renewal, discover, 59s, 61s));
  EXPECT_EQ(events_.Take(), "3 3 4 4 5:80411504");
  EXPECT_THAT(Info(), testing::FieldsAre(1, 0, 0, 0, 0));
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24");

  for (int i = 0; i < 3; ++i) EXPECT_EQ(wire_.Next(3s).what, "DISCOVER");
  EXPECT_EQ(wire_.Take().what, "who has 169.254.1.3, tell 169.254.1.3");
}

TEST_F(RouterTest, ARenumberedNetworkRefusesTheRenewalAndGivesAnotherAddress) {
  Bind();
  OtherRouter router("10.7.0.60");
  wire_.Pass(60s);
  ASSERT_TRUE(events_.Await("3 5:80411504 7 0"));
  EXPECT_TRUE(router.WaitFor("DHCPNAK"));
  EXPECT_EQ(Addresses("eth0"), "10.7.0.60/24");
  EXPECT_THAT(Routes(), HasSubstr("default via 10.7.0.1 dev eth0"));
  EXPECT_THAT(Routes(), HasSubstr("224.0.0.0/4 dev eth0"));
}

TEST_F(RouterTest, ARefusedStartLeavesTheConnectionAlone) {
  Bind();
  const std::string routes = Routes();
  KroNetDhcpParam both_modes = {};
  both_modes.flags = KRO_NET_DHCP_FLAG_AUTOIP_ONLY | KRO_NET_DHCP_FLAG_AUTOIP_TOO;
  KroNetDhcpParam long_name = {};
  memset(long_name.hostName, 'x', 255);
  KroNetDhcpParam long_class = {};
  memset(long_class.vendorClass, 'x', 15);
  KroNetDhcpParam unterminated;
  memset(&unterminated, 'A', sizeof unterminated);
  const struct {
    int32_t interface;
    const KroNetDhcpParam* parameters;
    uint32_t result;
  } kCases[] = {
      {KRO_NET_IF_ETH0, &parameters_, 0x8041150c},
      {KRO_NET_IF_ETH0, nullptr, 0x80411506},
      {KRO_NET_IF_ETH0, &both_modes, 0x80411506},
      {-1, &parameters_, 0x80411506},
      {10, &parameters_, 0x80411506},
      {KRO_NET_IF_WLAN0, &long_name, 0x80411508},
      {KRO_NET_IF_WLAN0, &unterminated, 0x80411508},
      {KRO_NET_IF_WLAN0, &long_class, 0x8041150d},
      {KRO_NET_IF_ETH1, &parameters_, 0x80411308},
  };
  for (const auto& [interface, parameters, result] : kCases) {
    EXPECT_EQ(kroNetDhcpStart(interface, nullptr, nullptr, 0, 0, parameters),
              base::ErrorCode(result));
  }
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24");
  EXPECT_EQ(Routes(), routes);
  EXPECT_EQ(DnsServers(), "10.7.0.1 0.0.0.0");
}

TEST_F(RouterTest, TwoInterfacesHaveALeaseEach) {
  Bind();
  const std::string routes = Routes();
  const Wire wireless(Wire::kClient, "wlan0", "ap0");
  parameters_.flags |= KRO_NET_DHCP_FLAG_ADDRESS_ONLY;
  ASSERT_EQ(Start(KRO_NET_IF_WLAN0), 0);
  ASSERT_TRUE(events_.Await("7 0"));
  EXPECT_EQ(Addresses("wlan0"), "10.8.0.50/24");
  EXPECT_THAT(Routes(), HasSubstr("default via 10.7.0.1 dev eth0"));
  EXPECT_EQ(DnsServers(), "10.7.0.1 0.0.0.0");

  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_WLAN0), 1);
  EXPECT_EQ(Routes(), routes) << "the multicast route is the other unit's";
  EXPECT_EQ(DnsServers(), "10.7.0.1 0.0.0.0");
  wire_.Pass(60s);
  EXPECT_TRUE(events_.Await("1 3 2"));
}

}  // namespace
