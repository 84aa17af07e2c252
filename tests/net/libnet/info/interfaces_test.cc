/*
 * Lists the lab's interfaces, their counters and the hardware address of eth0. The interfaces are
 * named by name index, and the tests add and delete real ones with ip to see how the lists follow.
 * Calls for a single interface accept room for one record only, while lists of all interfaces are
 * cut to the room there is.
 */
#include "net/libnet/info/interfaces.h"

#include <string>
#include <vector>

#include "net/libnet/info/own_network_fixture.h"
#include "net/libnet/socket.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;

using Interfaces = OwnNetworkTest;

TEST_F(Interfaces, AreFoundByNameIndex) {
  ConnectEth0();
  // Zeroed, so that a record which a call hasn't filled in can be told by its empty name.
  KroNetIfRecord records[10] = {};
  ASSERT_EQ(kroNetGetIfList(KRO_NET_IF_ETH0, records, 1), 1);
  EXPECT_THAT(lab::Run("ip link show eth0"), StartsWith(std::to_string(records[0].index) + ": "));
  EXPECT_EQ(records[0].addresses[0].address, kConsole);

  // Without a buffer, the call only counts.
  EXPECT_EQ(kroNetGetIfList(KRO_NET_IF_WLAN1, nullptr, 0), 1);
  // An interface that doesn't exist is a count of 0 and not an error.
  for (const int32_t absent : {2, 10, -2, INT32_MIN}) {
    EXPECT_EQ(kroNetGetIfList(absent, records, 1), 0) << absent;
  }
  EXPECT_EQ(Code(kroNetGetIfList(KRO_NET_IF_ETH0, records, 2)), 0x80410116);
  EXPECT_EQ(Code(kroNetGetIfList(KRO_NET_IF_ETH0, nullptr, 1)), 0x80410116);
  EXPECT_EQ(Code(kroNetGetIfList(KRO_NET_IF_ALL, records, -1)), 0x80410116);
  EXPECT_EQ(*kroNetErrnoLoc(), 22);

  EXPECT_EQ(kroNetGetIfList(KRO_NET_IF_ALL, nullptr, 0), 4);
  // Two of the four interfaces fit. The third record must stay untouched.
  EXPECT_EQ(kroNetGetIfList(KRO_NET_IF_ALL, records, 2), 2);
  EXPECT_STREQ(records[0].name, "lo0");
  EXPECT_STREQ(records[2].name, "");
}

TEST_F(Interfaces, AreListedInTheKernelsOrder) {
  lab::Run("for i in other pppoe0 dbg0; do ip link add $i type bridge; done");
  const auto list = [](int32_t room, int32_t which) {
    std::vector<int32_t> interfaces(room);
    // The call returns how many numbers it has written, which may be fewer than there was room
    // for.
    interfaces.resize(kroNetGetIfnameNumList(interfaces.data(), room, which));
    return interfaces;
  };
  EXPECT_THAT(list(10, 0), ElementsAre(1, 4, 5, 3));
  // The four interfaces of the lab and three bridges give only six numbers, so one bridge is left
  // out even here. With 0 as the last argument, 0 and 9 are missing too.
  EXPECT_THAT(list(10, 1), ElementsAre(0, 1, 4, 5, 9, 3));
  EXPECT_THAT(list(2, 0), ElementsAre(1, 4));

  int32_t one;
  EXPECT_EQ(Code(kroNetGetIfnameNumList(&one, 1, 2)), 0x80410116);
  EXPECT_EQ(Code(kroNetGetIfnameNumList(&one, 1, -1)), 0x80410116);
  EXPECT_EQ(Code(kroNetGetIfnameNumList(&one, 0, 0)), 0x80410116);
}

TEST_F(Interfaces, TellWhatTheirCountersHaveGained) {
  ConnectEth0();
  // With a fixed neighbour the kernel needs no ARP request, which would count as a packet too.
  lab::Run("ip neighbour add 10.7.0.9 lladdr 02:00:00:00:00:09 dev eth0");
  const auto send = [](int datagrams) {
    const net::Socket socket(kroNetSocket("", KRO_NET_AF_INET, platform::kDatagram, 0));
    const KroNetSockaddr nobody = {.port = 9, .address = net::Ipv4(10, 7, 0, 9)};
    while (datagrams-- > 0) kroNetSendto(socket.get(), "12345678", 8, 0, &nobody, sizeof nobody);
  };
  // Each call reports what was sent since the call before, so reading the counters also resets the
  // starting point.
  const auto sent = [] {
    KroNetIfDelta delta;
    EXPECT_EQ(kroNetGetIfListOnce(KRO_NET_IF_ETH0, &delta, 1), 0);
    return std::pair<uint64_t, uint64_t>(delta.sent.packets, delta.sent.bytes);
  };
  send(2);
  // A datagram counts 50 bytes: 8 of data, 8 for UDP, 20 for IP and 14 for Ethernet.
  EXPECT_THAT(sent(), testing::Pair(2, 100));
  send(3);
  EXPECT_THAT(sent(), testing::Pair(3, 150));
  EXPECT_THAT(sent(), testing::Pair(0, 0));

  // Counters that restart at 0 must not lead to a result of 2^64 - 5.
  lab::Run("ip link delete eth0 && ip link add eth0 type bridge");
  EXPECT_THAT(sent(), testing::Pair(0, 0));
  lab::Run("ip link delete eth0");
  // A known interface that is missing has gained nothing, whereas the numbers below are errors.
  EXPECT_THAT(sent(), testing::Pair(0, 0));

  KroNetIfDelta delta;
  for (const int32_t interface : {-1, -2, 10}) {
    EXPECT_EQ(Code(kroNetGetIfListOnce(interface, &delta, 1)), 0x80410116);
  }
  EXPECT_EQ(Code(kroNetGetIfListOnce(KRO_NET_IF_ETH0, &delta, 2)), 0x80410116);
}

TEST_F(Interfaces, TheMacAddressIsThatOfEth0) {
  KroNetEtherAddr address = {};
  EXPECT_EQ(Code(kroNetGetMacAddress(&address, 1)), 0x80410116);
  EXPECT_EQ(kroNetGetMacAddress(&address, 0), 0);
  EXPECT_THAT(address.bytes, ElementsAre(2, 0, 0, 0, 0, 1));
  lab::Run("ip link delete eth0");
  // No other interface stands in for eth0.
  EXPECT_EQ(Code(kroNetGetMacAddress(&address, 0)), 0x804101a4);
}

}  // namespace
