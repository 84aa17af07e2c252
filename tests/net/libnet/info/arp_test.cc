/*
 * Looks up hardware addresses of hosts on the lab's link. A lookup reads what the kernel knows of
 * its neighbours and, unless a flag forbids it, pings an unknown address so that the kernel has to
 * resolve it. The tests take the router as a host that answers, and an address without a host for
 * the case in which the caller has to wait in vain.
 */
#include "net/libnet/info/arp.h"

#include <chrono>
#include <future>

#include "net/libnet/info/own_network_fixture.h"
#include "net/libnet/socket.h"

namespace {

using namespace std::chrono_literals;

class Arp : public OwnNetworkTest {
 protected:
  Arp() {
    // Gives the router's end a known address, before any packet can teach the console another one.
    lab::Run("ip -n world link set srv0 address 02:00:00:00:00:fe");
    ConnectEth0();
  }

  static constexpr KroNetEtherAddr kRouterHardware = {2, 0, 0, 0, 0, 0xfe};
  KroNetArpInfo router_ = {kRouter, {}};
};

TEST_F(Arp, AnUnknownAddressIsPinged) {
  // The console has exchanged nothing with the router yet, so there is no neighbour to report.
  EXPECT_EQ(Code(kroNetGetArpInfo(&router_, KRO_NET_ARP_NO_PING)), 0x80410102);
  EXPECT_EQ(lab::Run("ip neighbour"), "");
  EXPECT_GT(kroNetGetArpInfo(&router_, 0), 0);
  EXPECT_EQ(router_.hardwareAddress, kRouterHardware);

  // The router's kernel counts only a request whose checksum is right.
  EXPECT_THAT(lab::Run("nsenter --net=/run/netns/world nstat -asz IcmpInEchos"),
              testing::ContainsRegex("IcmpInEchos +1 "));
  for (const int32_t flags : {4, -1}) {
    EXPECT_EQ(Code(kroNetGetArpInfo(&router_, flags)), 0x80410116);
  }
}

TEST_F(Arp, APingWithoutWaitingHelpsALaterCall) {
  // The ping is sent, but the answer can't be there yet, so this call still fails.
  EXPECT_EQ(Code(kroNetGetArpInfo(&router_, KRO_NET_ARP_NO_WAIT)), 0x80410102);
  lab::Await("ip neighbour | grep -q lladdr");
  EXPECT_GT(kroNetGetArpInfo(&router_, KRO_NET_ARP_NO_PING), 0);
}

TEST_F(Arp, AHostThatIgnoresPingsIsFound) {
  // The router still answers ARP requests, and that is enough to learn its hardware address.
  lab::Run(
      "nsenter --net=/run/netns/world sh -c 'echo 1 >/proc/sys/net/ipv4/icmp_echo_ignore_all'");
  EXPECT_GT(kroNetGetArpInfo(&router_, 0), 0);
  EXPECT_EQ(router_.hardwareAddress, kRouterHardware);
}

TEST_F(Arp, WaitingForASilentAddressHoldsUpNobody) {
  const auto began = std::chrono::steady_clock::now();
  auto silent = std::async(std::launch::async, [] {
    KroNetArpInfo entry = {net::Ipv4(10, 7, 0, 99), {}};
    return Code(kroNetGetArpInfo(&entry, 0));
  });
  // The waiting lookup shows up as the only socket, with a mark set. The loop below also ends when
  // the lookup is over, so that a failure can't hang the test.
  const auto is_waiting = [] {
    KroNetSockInfo socket;
    return kroNetGetSockInfo(-1, &socket, 1, 0) == 1 && socket.marks != 0;
  };
  while (!is_waiting() && silent.wait_for(1ms) != std::future_status::ready) continue;

  EXPECT_GT(kroNetGetArpInfo(&router_, 0), 0);
  // The router was found while the other lookup was still waiting, so the two don't run one after
  // the other.
  EXPECT_TRUE(is_waiting());
  EXPECT_EQ(silent.get(), 0x80410102);
  // The router's answer was not mistaken for that of the silent host.
  EXPECT_GT(std::chrono::steady_clock::now() - began, 2s);
  // Both lookups have closed their sockets.
  EXPECT_EQ(kroNetGetSockInfo(-1, nullptr, 0, 0), 0);
}

TEST_F(Arp, ACrowdedLinkIsNoObstacle) {
  lab::Run(
      "seq 2 250 | sed 's/.*/neighbour add 10.7.0.& lladdr 02:00:00:00:00:09 dev eth0/' | "
      "ip -batch -");
  KroNetArpInfo entry = {net::Ipv4(10, 7, 0, 200), {}};
  EXPECT_EQ(kroNetGetArpInfo(&entry, KRO_NET_ARP_NO_PING), 250);
}

}  // namespace
