#include "net/config/route_config.h"

#include <atomic>
#include <string>

#include "net/libnet/info/own_network_fixture.h"
#include "net/libnet/interface_name.h"
#include "support/system_calls.h"

namespace {

using net::Ipv4;

class RouteConfig : public OwnNetworkTest {
 protected:
  RouteConfig() {
    ConnectEth0();
    lab::Run("ip link set wlan0 up && ip address add 10.8.0.50/24 dev wlan0");
  }

  // Returns the routes that somebody has added, without those of the kernel.
  static std::string Routes() {
    return lab::Run("ip route show proto static | sed 's/\\(dev [^ ]*\\).*/\\1/'");
  }
  static std::string Neighbors() { return lab::Run("ip neighbour | sed 's/ *$//'"); }

  static constexpr KroNetInAddr kWireless = Ipv4(10, 8, 0, 50);
  static constexpr KroNetInAddr kWirelessRouter = Ipv4(10, 8, 0, 1);
  static constexpr KroNetEtherAddr kHardware = {2, 0, 0, 0, 0, 7};
};

TEST_F(RouteConfig, TheDefaultRouteIsReplaced) {
  KroNetInAddr gateway = 0;
  EXPECT_EQ(Code(kroNetConfigGetDefaultRoute(&gateway)), 0x8041130c);
  EXPECT_EQ(Code(kroNetConfigDelDefaultRoute()), 0x80411309);
  EXPECT_EQ(kroNetConfigSetDefaultRoute(&kRouter), 0);
  EXPECT_EQ(kroNetConfigSetDefaultRoute(&kWirelessRouter), 0);
  EXPECT_EQ(Routes(), "default via 10.8.0.1 dev wlan0\n");
  EXPECT_EQ(kroNetConfigGetDefaultRoute(&gateway), 1);
  EXPECT_EQ(gateway, kWirelessRouter);
  EXPECT_EQ(kroNetConfigDelDefaultRoute(), 0);
  EXPECT_EQ(Routes(), "");
}

TEST_F(RouteConfig, ARouterOutsideTheSubnetIsUsedIfTheInterfaceIsKnown) {
  lab::Run("ip -n world address add 10.6.6.1/32 dev srv0");
  const KroNetInAddr router = Ipv4(10, 6, 6, 1);
  EXPECT_EQ(Code(kroNetConfigSetDefaultRoute(&router)), 0x80411309);
  EXPECT_EQ(Code(kroNetConfigSetDefaultRoute(&router, KRO_NET_IF_ETH1)), 0x80411309);
  EXPECT_EQ(kroNetConfigSetDefaultRoute(&router, KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(lab::Run("bash -c ': </dev/tcp/10.9.0.1/53' && echo reached"), "reached\n");
}

TEST_F(RouteConfig, TheDefaultRouteIsSetWhicheverCallFailsOnce) {
  std::atomic<int> calls_before_failure = 0;
  const auto judge = [&](const SystemCall&) {
    return calls_before_failure > 0 && --calls_before_failure == 0 ? ENOBUFS : 0;
  };
  int rounds = 0;
  InterceptCalls({SYS_socket, SYS_sendto, SYS_recvmsg}, judge, [&] {
    while (calls_before_failure == 0) {
      calls_before_failure = ++rounds;
      EXPECT_EQ(kroNetConfigSetDefaultRoute(&kRouter), 0) << rounds;
    }
  });
  EXPECT_GT(rounds, 6) << "a request makes three of these calls";
  EXPECT_EQ(Routes(), "default via 10.7.0.1 dev eth0\n");
}

TEST_F(RouteConfig, RoutesLeadToNetworksAndHosts) {
  const KroNetInAddr host = Ipv4(10, 1, 2, 3);
  EXPECT_EQ(kroNetConfigAddRoute(&host, &kRouter, &kNetmask, 0), 0);
  EXPECT_EQ(Code(kroNetConfigAddRoute(&host, &kRouter, &kNetmask, 0)), 0x80411309);
  EXPECT_EQ(kroNetConfigAddRoute(&host, &kWirelessRouter, &kNetmask, 1), 0);
  EXPECT_EQ(Routes(), "10.1.2.0/24 via 10.7.0.1 dev eth0\n10.1.2.3 via 10.8.0.1 dev wlan0\n");

  EXPECT_EQ(Code(kroNetConfigDelRoute(&host, &kWirelessRouter, &kNetmask)), 0x80411309);
  EXPECT_EQ(Code(kroNetConfigDelRoute(nullptr, &kRouter, &kNetmask)), 0x80411309);
  EXPECT_EQ(kroNetConfigDelRoute(&host, &kRouter, &kNetmask), 0);
  EXPECT_EQ(kroNetConfigDelRoute(&host, nullptr, nullptr), 0);
  EXPECT_EQ(Routes(), "");
}

TEST_F(RouteConfig, OnlyItsInterfaceDeletesTheMulticastRoute) {
  EXPECT_EQ(Code(kroNetConfigAddMRoute(&kRouter)), 0x80411309);
  EXPECT_EQ(kroNetConfigAddMRoute(&kWireless), 0);
  for (const KroNetInAddr other : {kConsole, kRouter, 0u}) {
    EXPECT_EQ(Code(kroNetConfigDelMRoute(&other)), 0x80411309);
  }
  EXPECT_EQ(Routes(), "224.0.0.0/4 dev wlan0\n");
  EXPECT_EQ(kroNetConfigDelMRoute(&kWireless), 0);
  EXPECT_EQ(Routes(), "");
}

TEST_F(RouteConfig, AFlushSparesGatewayRoutesAndOtherInterfaces) {
  ASSERT_EQ(kroNetConfigSetDefaultRoute(&kRouter), 0);
  ASSERT_EQ(kroNetConfigAddMRoute(&kConsole), 0);
  ASSERT_EQ(kroNetConfigAddArp(&kHardware, &kRouter), 0);
  ASSERT_EQ(kroNetConfigAddArp(&kHardware, &kWirelessRouter), 0);

  EXPECT_EQ(kroNetConfigFlushRoute(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(lab::Run("ip route | cut -d' ' -f1"), "default\n10.8.0.0/24\n");
  EXPECT_EQ(Neighbors(), "10.8.0.1 dev wlan0 lladdr 02:00:00:00:00:07 PERMANENT\n");
  EXPECT_EQ(Code(kroNetConfigFlushRoute(KRO_NET_IF_WLAN1)), 0x80411314);
}

TEST_F(RouteConfig, ArpEntriesArePermanent) {
  const KroNetInAddr far = Ipv4(10, 1, 2, 3);
  EXPECT_EQ(kroNetConfigDelArp(nullptr, &kRouter), 0);
  EXPECT_EQ(kroNetConfigAddArp(&kHardware, &kRouter), 0);
  EXPECT_EQ(Code(kroNetConfigAddArp(&kHardware, &far)), 0x8041130f);
  EXPECT_EQ(Neighbors(), "10.7.0.1 dev eth0 lladdr 02:00:00:00:00:07 PERMANENT\n");

  ASSERT_EQ(kroNetConfigAddRoute(&far, &kRouter, nullptr, 1), 0);
  EXPECT_EQ(Code(kroNetConfigDelArp(nullptr, &far)), 0x80411310);
  EXPECT_EQ(kroNetConfigDelArp(nullptr, &kRouter), 0);
  EXPECT_EQ(Neighbors(), "");
}

}  // namespace
