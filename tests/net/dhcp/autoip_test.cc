#include "net/dhcp/client_fixture.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The address is calculated from the hardware address 02:00:00:00:00:01.
constexpr char kFirstProbe[] = "who has 169.254.1.3, tell 169.254.1.3";

class AutoIpTest : public ClientTest {
 protected:
  AutoIpTest() { parameters_.flags = KRO_NET_DHCP_FLAG_AUTOIP_ONLY; }

  static std::string Candidate() {
    const KroNetInAddr address = kroNetHtonl(AutoipInfo().address);
    return Dotted(&address);
  }

  // Expects three probes a second apart, and the address a second later.
  void ExpectProbesAndAddress(const std::string& address) {
    Packet last = wire_.Take();
    EXPECT_EQ(last.what, "who has " + address + ", tell " + address);
    for (int i = 0; i < 2; ++i) {
      const Packet next = wire_.Next(2s);
      EXPECT_EQ(next.what, last.what);
      EXPECT_TRUE(Follows(std::exchange(last, next), next, 1s, 1s));
    }
    wire_.Pass(1s);
    EXPECT_EQ(events_.Take(), "7 0");
    EXPECT_EQ(Addresses("eth0"), address + "/16");
  }
};

TEST_F(AutoIpTest, AnAddressIsTakenAfterThreeProbesWithoutAnyDhcp) {
  ASSERT_EQ(Start(), 0);
  wire_.Announce("169.254.1.4");
  ExpectProbesAndAddress("169.254.1.3");
  EXPECT_THAT(AutoipInfo(), testing::FieldsAre(2, 0xa9fe0103, 0xffff0000));
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_INIT);
  EXPECT_THAT(Routes(), HasSubstr("224.0.0.0/4 dev eth0"));
  EXPECT_THAT(Routes(), Not(HasSubstr("default")));

  wire_.Announce("169.254.1.3");
  wire_.Pass(1h);
  EXPECT_EQ(Addresses("eth0"), "169.254.1.3/16");
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_THAT(wire_.TakeAll(), ElementsAre());
  EXPECT_EQ(Addresses("eth0"), "");
}

TEST_F(AutoIpTest, AHostThatHasTheAddressKeepsIt) {
  AddHost("169.254.1.3/16");
  ASSERT_EQ(Start(), 0);
  EXPECT_EQ(wire_.Take().what, kFirstProbe);
  ASSERT_TRUE(Eventually([] { return Candidate() != "169.254.1.3"; }));
  EXPECT_THAT(Candidate(), testing::StartsWith("169.254."));
  ExpectProbesAndAddress(Candidate());
}

TEST_F(AutoIpTest, AHostThatClaimsEveryAddressIsAskedOnceASecond) {
  ASSERT_EQ(Start(), 0);
  wire_.Announce(Candidate());
  EXPECT_EQ(wire_.Take().what, kFirstProbe);
  Packet last = wire_.Take();
  EXPECT_THAT(last.what, HasSubstr(Candidate()));
  for (int i = 0; i < 3; ++i) {
    wire_.Announce(Candidate());
    const Packet next = wire_.Next(2s);
    EXPECT_TRUE(Follows(std::exchange(last, next), next, 1s, 1min));
  }
  EXPECT_EQ(events_.Take(), "");
}

TEST_F(AutoIpTest, NeitherTheSubnetsOwnAddressNorItsBroadcastIsChosen) {
  for (const std::string hardware : {"02:ff:fe:00:01:00", "02:ff:fe:00:00:00"}) {
    lab::Run("ip link set eth0 address " + hardware);
    ASSERT_EQ(Start(), 0);
    EXPECT_THAT(Candidate(), Not(testing::AnyOf("169.254.0.0", "169.254.255.255")));
    EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  }
}

TEST_F(AutoIpTest, BesideDhcpItAddsASecondAddress) {
  parameters_.flags = KRO_NET_DHCP_FLAG_AUTOIP_TOO | KRO_NET_DHCP_FLAG_NO_RELEASE;
  ASSERT_EQ(Start(), 0);
  EXPECT_EQ(wire_.Take().what, kFirstProbe);
  ASSERT_TRUE(events_.Await("7 0"));
  for (int i = 0; i < 3; ++i) wire_.Pass(1s);
  EXPECT_EQ(events_.Take(), "7 6");
  EXPECT_THAT(Addresses("eth0"), HasSubstr("10.7.0.50/24"));
  EXPECT_THAT(Addresses("eth0"), HasSubstr("169.254.1.3/16"));
  EXPECT_EQ(AutoipInfo().state, KRO_NET_DHCP_AUTOIP_CONFIGURED);
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(Addresses("eth0"), "");
}

TEST_F(AutoIpTest, AMulticastRouteOfAnotherInterfaceStays) {
  lab::Run("ip link set wlan1 up && ip route add 224.0.0.0/4 dev wlan1");
  ASSERT_EQ(Start(), 0);
  ExpectProbesAndAddress("169.254.1.3");
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_THAT(Routes(), HasSubstr("224.0.0.0/4 dev wlan1"));
}

}  // namespace
