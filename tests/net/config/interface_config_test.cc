#include "net/config/interface_config.h"

#include <string>

#include "net/config/ether_control.h"
#include "net/config/route_config.h"
#include "net/config/wlan_control.h"
#include "net/libnet/info/own_network_fixture.h"

namespace {

using net::Ipv4;
using testing::HasSubstr;
using testing::Not;

using InterfaceConfig = OwnNetworkTest;

// Returns the interface's addresses as `ip` prints them, one on each line.
std::string Addresses(const std::string& name) {
  return lab::Run("ip -4 address show " + name + " | sed -n 's/ *inet \\(.*\\) scope.*/\\1/p'");
}

std::string Everything() { return lab::Run("ip address; ip route; ip neighbour"); }

TEST_F(InterfaceConfig, ComesUpAndGoesDown) {
  EXPECT_EQ(___kro_net_ctl_up(KRO_NET_IF_ETH0, kConsole, kNetmask, kRouter), 0);
  EXPECT_EQ(kroNetConfigSetIfmtu(KRO_NET_IF_ETH0, 1400), 0);
  EXPECT_EQ(Code(kroNetConfigSetIfmtu(KRO_NET_IF_ETH0, -1)), 0x80411305);
  EXPECT_THAT(lab::Run("ip link show eth0"), HasSubstr(",UP,LOWER_UP> mtu 1400 "));
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24\n");
  EXPECT_THAT(lab::Run("ip route"), HasSubstr("default via 10.7.0.1 dev eth0"));

  // The address has stayed, so its subnet's route comes back with the interface.
  EXPECT_EQ(kroNetConfigDownInterface(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(lab::Run("ip link show eth0 up; ip route"), "");
  EXPECT_EQ(kroNetConfigUpInterface(KRO_NET_IF_ETH0), 0);
  EXPECT_THAT(lab::Run("ip route"), HasSubstr("10.7.0.0/24 dev eth0"));

  EXPECT_EQ(___kro_net_ctl_down(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(lab::Run("ip link show eth0 up") + Addresses("eth0"), "");
  EXPECT_EQ(Code(___kro_net_ctl_up(KRO_NET_IF_ETH0, kConsole, kNetmask, Ipv4(224, 0, 0, 1))),
            0x80411309);
}

TEST_F(InterfaceConfig, AddressesAreReplacedOrAdded) {
  const KroNetInAddr broadcast = Ipv4(10, 7, 0, 255);
  const KroNetInAddr second = Ipv4(169, 254, 1, 3);
  const KroNetInAddr third = Ipv4(192, 168, 1, 3);
  EXPECT_EQ(kroNetConfigDelIfaddr(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(kroNetConfigSetIfaddr(KRO_NET_IF_ETH0, &third, nullptr, nullptr), 0);
  EXPECT_EQ(kroNetConfigSetIfaddr(KRO_NET_IF_ETH0, &kConsole, &broadcast, &kNetmask), 0);
  EXPECT_EQ(kroNetConfigAddIfaddr(KRO_NET_IF_ETH0, &second, nullptr, nullptr), 0);
  EXPECT_EQ(kroNetConfigAddIfaddr(KRO_NET_IF_ETH0, &third, nullptr, &kNetmask), 0);
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24 brd 10.7.0.255\n169.254.1.3/16\n192.168.1.3/24\n");

  KroNetIfaddr entries[3] = {{1}, {1}, {1}};
  EXPECT_EQ(kroNetConfigGetIfaddr(KRO_NET_IF_ETH0, entries, -1), 0);
  EXPECT_EQ(entries[0].address, 1);
  EXPECT_EQ(kroNetConfigGetIfaddr(KRO_NET_IF_ETH0, entries, 1), 0);
  EXPECT_THAT(entries[0], testing::FieldsAre(kConsole, 0, broadcast, kNetmask));
  EXPECT_EQ(entries[1].address, 1);
  EXPECT_EQ(kroNetConfigGetIfaddr(KRO_NET_IF_ETH0, entries, 3), 0);
  EXPECT_EQ(entries[1].address, second);
  EXPECT_EQ(entries[2].address, 1);
  EXPECT_EQ(kroNetConfigGetIfaddr(KRO_NET_IF_PPPOE0, entries, 1), 0);
  EXPECT_EQ(entries[0].address, 0);

  EXPECT_EQ(kroNetConfigDelIfaddr(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24 brd 10.7.0.255\n");
  // This is how a DHCP client may begin: it sets 0.0.0.0.
  const KroNetInAddr none = 0, all = ~0u;
  EXPECT_EQ(kroNetConfigSetIfaddr(KRO_NET_IF_ETH0, &none, &all, &none), 0);
  EXPECT_EQ(Addresses("eth0"), "");
}

TEST_F(InterfaceConfig, TheLoopbackAddressIsNotSetTwice) {
  // This route would disappear together with the address.
  lab::Run("ip route add 10.5.0.0/16 dev lo src 127.0.0.1");
  const KroNetInAddr loopback = Ipv4(127, 0, 0, 1);
  EXPECT_EQ(___kro_net_ctl_up(KRO_NET_IF_LO0, loopback, Ipv4(255, 0, 0, 0), 0), 0);
  EXPECT_EQ(kroNetConfigSetIfaddr(KRO_NET_IF_LO0, &loopback, nullptr, nullptr), 0);
  EXPECT_THAT(lab::Run("ip route"), HasSubstr("10.5.0.0/16"));

  EXPECT_EQ(kroNetConfigDelIfaddr(KRO_NET_IF_LO0), 0);
  EXPECT_THAT(lab::Run("ip route"), Not(HasSubstr("10.5.0.0/16")));
  EXPECT_EQ(kroNetConfigSetIfaddr(KRO_NET_IF_LO0, &loopback, nullptr, nullptr), 0);
  EXPECT_EQ(Addresses("lo"), "127.0.0.1/8\n");
}

void ExpectAllChangesFail(int32_t interface) {
  SCOPED_TRACE(interface);
  const std::string before = Everything();
  EXPECT_EQ(Code(kroNetConfigUpInterface(interface)), 0x80411302);
  EXPECT_EQ(Code(kroNetConfigDownInterface(interface)), 0x80411303);
  EXPECT_EQ(Code(kroNetConfigSetIfmtu(interface, 1400)), 0x80411305);
  EXPECT_EQ(Code(kroNetConfigSetIfaddr(interface, &kRouter, &kRouter, nullptr)), 0x80411307);
  EXPECT_EQ(Code(kroNetConfigDelIfaddr(interface)), 0x80411308);
  EXPECT_EQ(Everything(), before);
}

// -1 comes from a tear-down before an interface was chosen. It must not be treated as "all".
TEST_F(InterfaceConfig, WhatIsNoInterfaceChangesNothing) {
  ConnectEth0();
  ExpectAllChangesFail(KRO_NET_IF_ETH1);
  for (const int32_t interface : {-1, -2, INT32_MIN, 10}) {
    ExpectAllChangesFail(interface);
    KroNetIfaddr entry;
    EXPECT_EQ(Code(kroNetConfigFlushRoute(interface)), 0x80411314);
    EXPECT_EQ(Code(kroNetConfigGetIfaddr(interface, &entry, 1)), 0x80410116);
    EXPECT_EQ(Code(kroNetConfigWlanInfraLeave(interface)), 0x8041130e);
    EXPECT_EQ(Code(kroNetConfigEtherPostPlugInOutEvent(interface)), 0x804101a4);
  }
}

using ForeignNetwork = StartedTest;

TEST_F(ForeignNetwork, IsLeftAlone) {
  lab::Run("ip link set eth0 up && ip address add 10.7.0.50/24 dev eth0");
  lab::AwaitLink("srv0");
  ExpectAllChangesFail(KRO_NET_IF_ETH0);
  const KroNetEtherAddr hardware = {2};
  EXPECT_EQ(Code(kroNetConfigSetDefaultRoute(&kRouter)), 0x80411309);
  EXPECT_EQ(Code(kroNetConfigAddArp(&hardware, &kRouter)), 0x80411311);
}

TEST(BeforeTheStart, NothingIsChanged) {
  const TestDevice device(lab::OwnNetwork());
  const KroNetEtherAddr hardware = {2};
  for (const int32_t result :
       {kroNetConfigUpInterface(1), kroNetConfigDownInterface(0), kroNetConfigDelIfaddr(0),
        kroNetConfigSetIfaddr(1, &kConsole, nullptr, nullptr), kroNetConfigDelDefaultRoute(),
        kroNetConfigAddArp(&hardware, &kRouter), kroNetConfigDelArp(nullptr, &kRouter)}) {
    EXPECT_EQ(Code(result), 0x80411301);
  }
  KroNetInAddr gateway;
  EXPECT_EQ(Code(kroNetConfigGetDefaultRoute(&gateway)), 0x804101c8);
  EXPECT_EQ(Code(kroNetConfigFlushRoute(1)), 0x80411314);
  EXPECT_EQ(Code(kroNetConfigWlanInfraLeave(4)), 0x8041130e);
}

}  // namespace
