// Interfaces and routes, tested in the network that lab/network makes.
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "lab/network_lab.h"
#include "platform/net/network_interface.h"
#include "platform/net/packet_socket.h"
#include "platform/net/route.h"
#include "support/device.h"

namespace platform {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::Field;
using testing::HasSubstr;

uint32_t Ip(const char* text) { return inet_addr(text); }

InterfaceRecord Record(const char* name) {
  InterfaceRecord record = {};
  EXPECT_EQ(GetInterface(name, &record), 0);
  return record;
}

std::vector<Route> Routes() {
  std::vector<Route> routes;
  EXPECT_EQ(ListRoutes(&routes), 0);
  return routes;
}

class NetworkTest : public testing::Test {
 protected:
  // Connects "eth0" as network control does with a static address.
  static void Connect() {
    ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
    ASSERT_EQ(
        AddInterfaceAddress("eth0", {.address = Ip("10.7.0.50"), .netmask = Ip("255.255.255.0")}),
        0);
  }

  TestDevice device_{lab::OwnNetwork()};
};

TEST_F(NetworkTest, InterfacesGoUpAndDown) {
  EXPECT_EQ(GetInterfaceIndex("lo0"), 1);
  EXPECT_EQ(GetInterfaceIndex("eth1"), -kNotConfigured);
  EXPECT_EQ(GetInterfaceName(1), "lo0");
  EXPECT_EQ(GetInterfaceName(GetInterfaceIndex("wlan1")), "wlan1");
  EXPECT_EQ(GetInterfaceName(1000), "");
  EXPECT_EQ(SetInterfaceUp("eth1", true), -kNotConfigured);
  EXPECT_EQ(ListInterfaces({}), 4);

  InterfaceRecord eth0 = Record("eth0");
  EXPECT_EQ(eth0.flags & kUpFlag, 0u);
  EXPECT_EQ(eth0.link_status, 0u);
  EXPECT_EQ(eth0.type, kEthernet);
  EXPECT_THAT(eth0.hardware_address, testing::ElementsAre(2, 0, 0, 0, 0, 1));
  EXPECT_EQ(Record("lo0").flags & kLoopbackFlag, kLoopbackFlag);
  EXPECT_EQ(Record("wlan1").type, kWifi);

  ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
  EXPECT_EQ(SetInterfaceMtu("eth0", 1400), 0);
  EXPECT_EQ(SetInterfaceMtu("eth0", 1), -kInvalid);
  eth0 = Record("eth0");
  EXPECT_EQ(eth0.mtu, 1400);
  EXPECT_TRUE(HasLink(eth0));
  EXPECT_EQ(eth0.link_status & 1, 1u);
  lab::Run("ip -n world link set srv0 down");
  EXPECT_FALSE(HasLink(Record("eth0")));

  ASSERT_EQ(SetInterfaceUp("eth0", false), 0);
  EXPECT_EQ(Record("eth0").flags & kUpFlag, 0u);
}

TEST_F(NetworkTest, InterfacesHaveAddresses) {
  const auto add = [](const char* address, const char* netmask) {
    return AddInterfaceAddress("eth0", {.address = Ip(address), .netmask = Ip(netmask)});
  };
  EXPECT_EQ(DeleteInterfaceAddress("eth0"), -kAddressNotAvailable);
  EXPECT_EQ(add("0.0.0.0", "0.0.0.0"), 0);
  EXPECT_EQ(add("10.7.0.50", "255.255.255.0"), 0);
  EXPECT_EQ(add("10.7.0.50", "255.255.255.0"), -kExists);
  EXPECT_EQ(add("10.7.0.51", "255.255.255.0"), 0);
  EXPECT_EQ(add("172.16.0.5", "0.0.0.0"), 0);
  EXPECT_THAT(
      lab::Run("ip -4 address show eth0"),
      AllOf(HasSubstr("10.7.0.50/24"), HasSubstr("10.7.0.51/24"), HasSubstr("172.16.0.5/16")));
  const InterfaceRecord eth0 = Record("eth0");
  EXPECT_EQ(eth0.addresses[0].address, Ip("10.7.0.50"));
  EXPECT_EQ(eth0.addresses[0].netmask, Ip("255.255.255.0"));
  EXPECT_EQ(eth0.addresses[0].peer, 0u);
  EXPECT_NE(eth0.addresses[1].address, 0u);

  EXPECT_EQ(DeleteInterfaceAddress("eth0"), 0);
  EXPECT_EQ(DeleteInterfaceAddress("eth0"), 0);
  EXPECT_EQ(Record("eth0").addresses[0].address, Ip("10.7.0.50"));
  EXPECT_EQ(Record("eth0").addresses[1].address, 0u);
  EXPECT_EQ(Record("lo0").addresses[0].address, Ip("127.0.0.1"));
}

TEST_F(NetworkTest, RoutesLeadSomewhere) {
  Connect();
  const int32_t eth0 = GetInterfaceIndex("eth0");
  const Route by_default = {.gateway = Ip("10.7.0.1"), .flags = kRouteUp | kRouteGateway};
  EXPECT_EQ(DeleteRoute({.flags = kRouteGateway}), -kNoProcess);
  EXPECT_EQ(AddRoute(by_default), 0);
  EXPECT_EQ(AddRoute(by_default), -kExists);
  const Route multicast = {.destination = Ip("224.0.0.0"),
                           .netmask = Ip("240.0.0.0"),
                           .gateway = Ip("10.7.0.50"),
                           .flags = kRouteUp};
  EXPECT_EQ(AddRoute(multicast), 0);
  EXPECT_THAT(lab::Run("ip route"),
              AllOf(HasSubstr("default via 10.7.0.1 dev eth0"), HasSubstr("224.0.0.0/4 dev eth0"),
                    HasSubstr("10.7.0.0/24 dev eth0")));

  lab::Run("ip neighbour replace 10.7.0.9 lladdr 02:00:00:00:00:09 dev eth0 nud reachable");
  const auto is = [&](const char* destination, uint32_t flags) {
    return Contains(AllOf(Field(&Route::destination, Ip(destination)), Field(&Route::flags, flags),
                          Field(&Route::interface_index, eth0)));
  };
  EXPECT_THAT(Routes(), AllOf(is("0.0.0.0", 0x803), is("224.0.0.0", 0x801), is("10.7.0.0", 0x1),
                              is("10.7.0.9", 0x405)));

  Route elsewhere = multicast;
  elsewhere.gateway = Ip("10.9.9.9");
  EXPECT_EQ(DeleteRoute(elsewhere), -kNoProcess);
  EXPECT_EQ(DeleteRoute(multicast), 0);
  EXPECT_EQ(DeleteRoute({.flags = kRouteGateway}), 0);
  for (const Route& route : Routes()) EXPECT_EQ(DeleteRoute(route), 0);
  EXPECT_THAT(Routes(), testing::IsEmpty());
}

TEST_F(NetworkTest, NeighborsCanBeSetByHand) {
  Connect();
  const uint8_t hardware_address[6] = {2, 0, 0, 0, 0, 7};
  EXPECT_EQ(AddNeighbor(Ip("10.9.0.7"), hardware_address), -kNetworkUnreachable);
  EXPECT_EQ(AddNeighbor(Ip("10.7.0.7"), hardware_address), 0);
  EXPECT_EQ(AddNeighbor(Ip("10.7.0.7"), hardware_address), 0);
  EXPECT_THAT(lab::Run("ip neighbour"),
              HasSubstr("10.7.0.7 dev eth0 lladdr 02:00:00:00:00:07 PERMANENT"));
  EXPECT_THAT(Routes(),
              Contains(AllOf(
                  Field(&Route::destination, Ip("10.7.0.7")), Field(&Route::flags, 0xc05),
                  Field(&Route::hardware_address, testing::ElementsAreArray(hardware_address)))));
  EXPECT_EQ(DeleteNeighbor(Ip("10.7.0.7")), 0);
  EXPECT_EQ(DeleteNeighbor(Ip("10.7.0.7")), -kNoEntry);
}

TEST_F(NetworkTest, ANeighborIsDeletedOnlyOnTheInterfaceThatIsGiven) {
  lab::Run(
      "for i in eth0 wlan0; do ip neighbour add 10.7.0.7 lladdr 02:00:00:00:00:07 dev $i; done");
  const Route neighbor = {.destination = Ip("10.7.0.7"),
                          .interface_index = GetInterfaceIndex("wlan0"),
                          .flags = kRouteNeighbor};
  EXPECT_EQ(DeleteRoute(neighbor), 0);
  EXPECT_EQ(DeleteRoute(neighbor), -kNoProcess);
  EXPECT_THAT(lab::Run("ip neighbour"), testing::StartsWith("10.7.0.7 dev eth0"));
}

// Here the device owns a different network from the one that the test runs in. It would be the same
// if the process ran in the host's network.
TEST(ForeignNetworkTest, NothingChanges) {
  const TestDevice device("own_network = net:[4026531840]\n");
  const std::string before = lab::Run("ip address; ip route; ip neighbour");
  const InterfaceAddress address = {.address = Ip("10.7.0.50"), .netmask = Ip("255.255.255.0")};
  const Route route = {.destination = Ip("10.9.0.0"),
                       .netmask = Ip("255.255.0.0"),
                       .gateway = Ip("127.0.0.1"),
                       .flags = kRouteUp};
  for (const int32_t result :
       {SetInterfaceUp("eth0", true), SetInterfaceUp("lo0", false), SetInterfaceMtu("eth0", 1400),
        AddInterfaceAddress("eth0", address), AddInterfaceAddress("eth0", {}),
        DeleteInterfaceAddress("lo0"), DeleteInterfaceAddress("eth0"), AddRoute(route),
        DeleteRoute(route), AddNeighbor(Ip("127.0.0.2"), {}), OpenDhcpClientSocket(""),
        OpenArpSocket("")}) {
    EXPECT_EQ(result, -kNotPermitted);
  }
  EXPECT_EQ(lab::Run("ip address; ip route; ip neighbour"), before);
}

}  // namespace
}  // namespace platform
