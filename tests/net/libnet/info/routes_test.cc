/*
 * Reads the kernel's routes in three ways: as records from kroNetGetRouteInfo, as a RouteList in
 * memory of the main pool, and as raw messages from kroNetSysctl. The fixture sets up the same
 * four entries for each test, so that the counts and the order can be compared between them.
 */
#include "net/libnet/info/routes.h"

#include <vector>

#include "base/byte_reader.h"
#include "base/hex.h"
#include "net/libnet/info/own_network_fixture.h"
#include "net/libnet/info/sysctl.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"

namespace {

class Routes : public OwnNetworkTest {
 protected:
  // Makes four entries: the networks of the two interfaces, a route through a gateway, and a
  // neighbour, which counts as a route to a single host.
  Routes() {
    ConnectEth0();
    lab::Run(
        "ip link set wlan0 up && ip address add 10.8.0.50/24 dev wlan0 && "
        "ip route add 10.1.0.0/16 via 10.7.0.2 && "
        "ip neighbour add 10.7.0.9 lladdr 02:00:00:00:00:09 dev eth0");
  }
};

TEST_F(Routes, AreCountedAndFilledIn) {
  // Without a buffer, the call returns the number of routes. With one that is too small, it
  // returns only as many as it has filled in.
  EXPECT_EQ(kroNetGetRouteInfo(2, nullptr, 0, 0), 4);
  std::vector<KroNetRouteInfo> two(2), all(5);
  EXPECT_EQ(kroNetGetRouteInfo(2, two.data(), 2, 0), 2);
  ASSERT_EQ(kroNetGetRouteInfo(2, all.data(), 5, 0), 4);

  EXPECT_STREQ(all[0].interfaceName, "eth0");
  EXPECT_EQ(all[0].interfaceIndex, kroNetGetNameToIndex(KRO_NET_IF_ETH0));
  EXPECT_EQ(all[0].destination.inet.address, net::Ipv4(10, 1, 0, 0));
  EXPECT_EQ(all[0].netmask.inet.address, net::Ipv4(255, 255, 0, 0));
  EXPECT_EQ(all[0].gateway.inet.address, net::Ipv4(10, 7, 0, 2));
  // A neighbour has a hardware address in place of a gateway.
  EXPECT_EQ(all[3].gateway.link.family, 18);
  EXPECT_THAT(all[3].gateway.link.address.bytes, testing::ElementsAre(2, 0, 0, 0, 0, 9));

  EXPECT_EQ(Code(kroNetGetRouteInfo(17, all.data(), 5, 0)), 0x80410116);
  EXPECT_EQ(Code(kroNetGetRouteInfo(2, all.data(), -1, 0)), 0x80410116);
}

TEST_F(Routes, TheDefaultRouteCanBeAskedFor) {
  KroNetRouteInfo routes[2];
  // With 1 as the last argument only the default route counts, and the lab has none yet.
  EXPECT_EQ(kroNetGetRouteInfo(2, routes, 1, 1), 0);
  lab::Run("ip route add default via 10.8.0.1");
  ASSERT_EQ(kroNetGetRouteInfo(2, routes, 1, 1), 1);
  EXPECT_STREQ(routes[0].interfaceName, "wlan0");
  EXPECT_EQ(Code(kroNetGetRouteInfo(2, routes, 2, 1)), 0x80410116);
  EXPECT_EQ(Code(kroNetGetRouteInfo(2, nullptr, 1, 1)), 0x80410116);
}

TEST_F(Routes, ListsComeFromTheMainPoolAndGoBack) {
  // The list lives only within the lambda, so its memory must be back in the pool when the size is
  // returned.
  const auto size = [](int32_t interface) {
    const net::RouteList list(interface);
    return list.end() - list.begin();
  };
  net::Pool& pool = net::libnet_pool_get_main();
  const int32_t free_bytes = pool.usage().free_bytes;
  EXPECT_EQ(size(KRO_NET_IF_ALL), 4);
  EXPECT_EQ(size(KRO_NET_IF_ETH0), 3);
  EXPECT_EQ(size(KRO_NET_IF_WLAN0), 1);
  for (const int32_t without : {5, 2, 10, -2}) EXPECT_EQ(size(without), 0);
  EXPECT_EQ(pool.usage().free_bytes, free_bytes);

  // The 500 bytes that are left are enough for a list of one route but not for one of four. A list
  // that finds no memory is empty and sets the error number.
  ASSERT_NE(pool.Allocate(free_bytes - 500), nullptr);
  EXPECT_EQ(size(KRO_NET_IF_WLAN0), 1);
  EXPECT_EQ(size(KRO_NET_IF_ALL), 0);
  EXPECT_EQ(*kroNetErrnoLoc(), 201);
}

TEST_F(Routes, AreTheKernelsOneTable) {
  const int32_t name[] = {4, 17, 0, 2, 5, 0};
  size_t size = 0;
  EXPECT_EQ(Code(kroNetSysctl(name, 5, nullptr, &size, nullptr, 0)), 0x80410102);
  ASSERT_EQ(kroNetSysctl(name, 6, nullptr, &size, nullptr, 0), 0);
  // The table gets its full size, and then size is made one byte too small for the next call.
  std::vector<uint8_t> table(size--);
  EXPECT_EQ(Code(kroNetSysctl(name, 6, table.data(), &size, nullptr, 0)), 0x8041010c);
  // Nothing in the test corrects size, so the refused call must have set it to what is needed.
  ASSERT_EQ(kroNetSysctl(name, 6, table.data(), &size, nullptr, 0), 0);

  std::vector<std::string> destinations;
  for (base::ByteReader messages(table); messages.left() > 0 && messages.ok();) {
    // A message begins with its length in two bytes, which count as part of it and have been read
    // already.
    const auto rest = messages.Block(messages.Little<uint16_t>() - 2);
    // The rest starts at byte 2 of the message, so 90 is byte 92, where the destination begins.
    // Its first 4 bytes come before the address.
    destinations.push_back(base::ToHex(rest.subspan(90 + 4, 4)));
  }
  EXPECT_THAT(destinations, testing::ElementsAre("0a010000", "0a070000", "0a080000", "0a070009"));
}

}  // namespace
