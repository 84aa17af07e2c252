// The server on "wlan1", with a real client and with clients that the test plays.
#include <gmock/gmock.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "net/dhcp/dhcp_server.h"
#include "net/dhcp/wire.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"
#include "net/libnet/socket.h"
#include "net/libnet/sync.h"
#include "support/child_process.h"

namespace {

using namespace std::chrono_literals;
using net::Ipv4;
using testing::HasSubstr;

const std::string kDiscover = "350101";
const std::string kRequest = "350103";
const std::string kRelease = "350107";
const std::string kOwnServerId = "3604c0a83401";
const std::string kOtherServerId = "3604c0a834fe";
const std::string kFirstAddress = "3204c0a83402";
const std::string kOtherAddress = "3204c0a83409";

std::string Hardware(int client) { return "0200000001" + base::ToHex(Bytes(1, client)); }

class ServerTest : public LabTest {
 protected:
  ServerTest() {
    lab::Run(R"(set -e
      ip link set wlan1 address 02:00:00:00:00:05 mtu 3000
      ip address add 192.168.52.1/24 dev wlan1
      ip -n world link set sta0 address 02:00:00:00:00:06 mtu 3000
      ip -n world address add 192.168.52.99/24 dev sta0)");
    KillRouter();
  }
  ~ServerTest() override { kroNetDhcpdStop(KRO_NET_IF_WLAN1); }

  int32_t Start(int32_t interface = KRO_NET_IF_WLAN1) {
    const auto callback = [](void* failure, int32_t event, int32_t code) {
      EXPECT_EQ(event, 0);
      *static_cast<std::atomic<int32_t>*>(failure) = code;
    };
    return kroNetDhcpdStart(interface, callback, &failure_, 4096, 20, &parameters_);
  }

  void Restart() {
    kroNetDhcpdStop(KRO_NET_IF_WLAN1);
    ASSERT_EQ(Start(), 0);
  }

  Packet Ask(int client, const std::string& options, Fields fields = {}) {
    fields.hardware = Hardware(client);
    wire_.Send(Datagram(fields, options + "ff"));
    return wire_.Take();
  }

  std::string Offered(int client) {
    const Packet offer = Ask(client, kDiscover);
    return offer.what == "OFFER" ? Dotted(&offer.datagram[16]) : offer.what;
  }

  void BindFirstClient() {
    ASSERT_EQ(Offered(1), "192.168.52.2");
    ASSERT_EQ(Ask(1, kRequest + kFirstAddress + kOwnServerId).what, "ACK");
  }

  static std::string Neighbors() { return lab::Run("ip neighbour show nud permanent"); }

  Wire wire_{Wire::kServer, "wlan1", "sta0"};
  KroNetDhcpdParam parameters_ = {Ipv4(192, 168, 52, 1), Ipv4(255, 255, 255, 0), 0, {}, 0};
  std::atomic<int32_t> failure_ = 0;
};

TEST_F(ServerTest, ARealClientObtainsRenewsAndReleasesItsLease) {
  parameters_.router = Ipv4(192, 168, 52, 1);
  parameters_.dnsServers[0] = Ipv4(1, 1, 1, 1);
  ASSERT_EQ(Start(), 0);
  const std::filesystem::path script = device_.folder() / "script";
  std::ofstream(script) << R"(#!/bin/sh
    [ $1 != deconfig ] || ip address flush dev sta0
    [ $1 != bound ] || ip address add $ip/$mask dev sta0
    echo "$1: $ip/$mask from $serverid for $lease, router $router, DNS $dns.")";
  std::filesystem::permissions(script, std::filesystem::perms::owner_all);
  ChildProcess client("/bin/sh");
  client.Type("exec nsenter --net=/run/netns/world udhcpc -f -i sta0 -s " + script.string() + "\n");

  const std::string lease =
      "192.168.52.2/24 from 192.168.52.1 for 60, router 192.168.52.1, DNS 1.1.1.1.";
  ASSERT_TRUE(client.WaitFor("bound: " + lease)) << client.output();
  EXPECT_THAT(Neighbors(), HasSubstr("192.168.52.2 dev wlan1 lladdr 02:00:00:00:00:06"));
  lab::Run("ping -c 1 192.168.52.2");

  wire_.Pass(30s);
  client.Signal(SIGUSR1);
  ASSERT_TRUE(client.WaitFor("renew: " + lease)) << client.output();
  wire_.Pass(30s);
  EXPECT_NE(Neighbors(), "");
  client.Signal(SIGUSR2);
  EXPECT_TRUE(Eventually([] { return Neighbors().empty(); })) << client.output();
}

TEST_F(ServerTest, RepliesHaveTheirExactForm) {
  ASSERT_EQ(Start(), 0);
  const auto expect = [](const Packet& reply, int client, const std::string& yours, bool broadcast,
                         const std::string& options) {
    Bytes expected = Datagram({.operation = 2,
                               .broadcast = broadcast,
                               .yours = yours,
                               .server = "192.168.52.1",
                               .hardware = Hardware(client)},
                              options);
    expected.resize(300);
    EXPECT_EQ(base::ToHex(reply.datagram), base::ToHex(expected));
    EXPECT_EQ(reply.route, "192.168.52.1:67 > " + (broadcast ? "255.255.255.255" : yours) + ":68");
    EXPECT_EQ(reply.to_hardware, broadcast ? "ffffffffffff" : Hardware(client));
  };
  const std::string settings = "0104ffffff00 030400000000 ff";
  const std::string offer =
      "350102" + kOwnServerId + "33040000003c 3a040000001e 3b0400000034" + settings;
  const std::string ack = "350105" + kOwnServerId + "33040000003c" + settings;
  const std::string request = kRequest + kFirstAddress + kOwnServerId;
  for (const bool broadcast : {false, true}) {
    expect(Ask(1, kDiscover, {.broadcast = broadcast}), 1, "192.168.52.2", broadcast, offer);
    expect(Ask(1, request, {.broadcast = broadcast}), 1, "192.168.52.2", broadcast, ack);
  }
  expect(Ask(2, request), 2, "0.0.0.0", true, "350106" + kOwnServerId + "ff");
}

TEST_F(ServerTest, AClientGetsTheSettingsThatItAsksFor) {
  parameters_.dnsServers[0] = Ipv4(1, 1, 1, 1);
  parameters_.dnsServers[1] = Ipv4(2, 2, 2, 2);
  ASSERT_EQ(Start(), 0);
  const std::pair<std::string, std::string> kCases[] = {
      {"3700", "ff"},
      {"370101", "0104ffffff00 ff"},
      {"37040f2a0603", "030400000000 06080101010102020202 ff"},
      {"37052a2b2c2d2e", "0104ffffff00 030400000000 06080101010102020202 ff"},
  };
  for (const auto& [wanted, given] : kCases) {
    EXPECT_THAT(Ask(1, kDiscover + wanted).options(), testing::EndsWith("3b0400000034 " + given));
  }
}

TEST_F(ServerTest, RequestsAreAnsweredByWhatIsKnownOfTheClient) {
  enum Known { kNew, kOffered, kBound };
  const struct {
    Known known;
    std::string options;
    Fields fields;
    std::string answer;
  } kCases[] = {
      {kNew, kFirstAddress + kOwnServerId, {.relay = "10.0.0.1"}, "NAK"},
      {kNew, "", {.client = "192.168.52.2", .relay = "10.0.0.1"}, "NAK"},
      {kNew, "", {.relay = "10.0.0.1"}, "nothing"},
      {kNew, "", {}, "NAK"},
      {kNew, kOtherAddress, {}, "nothing"},
      {kNew, "3204c0a83502", {}, "NAK"},
      {kOffered, kFirstAddress, {}, "nothing"},
      {kOffered, kOwnServerId, {}, "nothing"},
      {kOffered, kFirstAddress + kOtherServerId, {}, "nothing"},
      {kOffered, kOtherAddress + kOwnServerId, {}, "nothing"},
      {kBound, "", {.client = "192.168.52.2"}, "ACK"},
      {kBound, kFirstAddress, {}, "ACK"},
      {kBound, kOtherAddress, {}, "nothing"},
      {kBound, kOtherServerId, {}, "nothing"},
  };
  for (const auto& [known, options, fields, answer] : kCases) {
    Restart();
    if (known == kOffered) Offered(1);
    if (known == kBound) BindFirstClient();
    EXPECT_EQ(Ask(1, kRequest + options, fields).what, answer) << known << " " << options;
  }
}

TEST_F(ServerTest, TheLowestFreeAddressIsGivenUntilTheLimit) {
  for (const auto& [limit, clients] : {std::pair{0, 16}, {20, 16}, {-1, 16}, {2, 2}}) {
    parameters_.clientLimit = limit;
    Restart();
    for (int i = 1; i <= clients; ++i) {
      EXPECT_EQ(Offered(i), "192.168.52." + std::to_string(i + 1));
    }
    EXPECT_EQ(Offered(99), "nothing");
    EXPECT_EQ(Offered(2), "192.168.52.3");
  }
  EXPECT_EQ(kroNetDhcpdStop(KRO_NET_IF_WLAN1), 0);
  EXPECT_EQ(Neighbors(), "");
}

TEST_F(ServerTest, OffersLastTenSecondsAndLeasesSixty) {
  ASSERT_EQ(Start(), 0);
  BindFirstClient();
  EXPECT_EQ(Offered(2), "192.168.52.3");
  wire_.Pass(6s);
  EXPECT_EQ(Offered(3), "192.168.52.4");
  wire_.Pass(4s);
  EXPECT_EQ(Offered(4), "192.168.52.3");
  wire_.Pass(42s);
  EXPECT_EQ(Neighbors(), "192.168.52.2 dev wlan1 lladdr 02:00:00:00:01:01 PERMANENT \n");
  wire_.Pass(8s);
  EXPECT_EQ(Neighbors(), "");

  // A bound client that looks for a server again stays bound, but only for as long as an offer
  // lasts.
  BindFirstClient();
  EXPECT_EQ(Offered(1), "192.168.52.2");
  EXPECT_EQ(Ask(1, kRequest).what, "ACK");
  EXPECT_EQ(Offered(1), "192.168.52.2");
  wire_.Pass(10s);
  EXPECT_EQ(Ask(1, kRequest).what, "NAK");
}

TEST_F(ServerTest, OnlyItsHolderEndsALease) {
  ASSERT_EQ(Start(), 0);
  for (const std::string type : {"350104", "350106", "350107"}) {
    BindFirstClient();
    Ask(2, type + kOwnServerId, {.client = "192.168.52.2"});
    Ask(1, type + kOtherServerId, {.client = "192.168.52.2"});
    Ask(1, type + kOwnServerId, {.client = "192.168.52.3"});
    EXPECT_NE(Neighbors(), "");
    Ask(1, type + kOwnServerId, {.client = "192.168.52.2"});
    EXPECT_EQ(Neighbors(), "");
  }
}

TEST_F(ServerTest, AClientIsKnownByItsHardwareAddressWhateverItCallsItself) {
  ASSERT_EQ(Start(), 0);
  const std::string id = "3d0701 0a0b0c0d0e0f";
  for (const std::string& options :
       {kDiscover, kDiscover, kRequest + kFirstAddress + kOwnServerId}) {
    const Packet reply = Ask(1, options + id);
    ASSERT_EQ(reply.route, "192.168.52.1:67 > 192.168.52.2:68");
    EXPECT_EQ(reply.to_hardware, Hardware(1));
    EXPECT_EQ(base::ToHex(std::span(reply.datagram).subspan(28, 6)), Hardware(1));
  }
  EXPECT_EQ(Ask(1, kRequest + id, {.client = "192.168.52.2"}).what, "ACK");
}

TEST_F(ServerTest, WhatCannotBeAnsweredTakesNoPlace) {
  parameters_.clientLimit = 1;
  ASSERT_EQ(Start(), 0);
  Bytes without_cookie = Datagram({}, kDiscover + "ff");
  without_cookie[236] = 0;
  const Bytes kJunk[] = {
      without_cookie,
      Datagram({}, "000000ff"),
      Datagram({}, "3501c8ff"),
      Datagram({}, kRelease + "ff"),
      Datagram({.hardware = "020000000005"}, kDiscover + "ff"),
      Datagram({}, kDiscover + "3d0701020000000005 ff"),
  };
  for (const Bytes& junk : kJunk) wire_.Send(junk);
  Wire other_cable(Wire::kServer, "eth0", "srv0");
  other_cable.Send(Datagram({}, kDiscover + "ff"));
  EXPECT_THAT(wire_.TakeAll(), testing::ElementsAre());
  EXPECT_EQ(Offered(1), "192.168.52.2");
}

TEST_F(ServerTest, DamagedDatagramsDoNoHarm) {
  ASSERT_EQ(Start(), 0);
  std::mt19937 random(1);
  const auto damaged = [&](const std::string& type) {
    const std::string options = kFirstAddress + kOwnServerId + "3703010306 3d0701020000000101 ff";
    return Damaged(Datagram({.client = "192.168.52.2", .hardware = Hardware(1)}, type + options),
                   400, random);
  };
  const std::vector<Bytes> kinds[] = {damaged(kDiscover), damaged(kRequest), damaged(kRelease)};
  std::set<std::string> answers;
  for (size_t i = 0; i < kinds[0].size(); ++i) {
    for (const std::vector<Bytes>& kind : kinds) wire_.Broadcast(kind[i]);
    wire_.Pass(std::chrono::seconds(random() % 12));
    const std::vector<std::string> sent = wire_.TakeAll();
    EXPECT_TRUE(kinds[0][i].size() >= 244 || sent.empty());
    answers.insert(sent.begin(), sent.end());
  }
  EXPECT_THAT(answers, testing::ElementsAre("ACK", "NAK", "OFFER"));
  wire_.Pass(60s);
  EXPECT_EQ(Neighbors(), "");
  BindFirstClient();
}

TEST_F(ServerTest, AReplyThatCannotBeSentIsReported) {
  ASSERT_EQ(Start(), 0);
  {
    // The interface goes down between the request and the reply.
    base::Lock hold(*kroNetSyncGet(1));
    wire_.Broadcast(Datagram({}, kDiscover + "ff"));
    lab::Run("ip link set wlan1 down");
  }
  EXPECT_TRUE(Eventually([this] { return failure_ != 0; }));
  EXPECT_EQ(failure_, net::ResultOfError(platform::kNetworkUnreachable));
}

TEST_F(ServerTest, StartAndStopSayWhyTheyRefuse) {
  EXPECT_EQ(kroNetDhcpdStop(KRO_NET_IF_WLAN1), base::ErrorCode(0x8041150a));
  EXPECT_EQ(Start(KRO_NET_IF_LO0), base::ErrorCode(0x80411506));
  EXPECT_EQ(kroNetDhcpdStart(KRO_NET_IF_WLAN1, nullptr, nullptr, 0, 0, nullptr),
            base::ErrorCode(0x80411506));
  lab::Run("ip link delete wlan0");
  EXPECT_EQ(Start(KRO_NET_IF_WLAN0), -1);
  {
    const net::Socket squatter(kroNetSocket("", KRO_NET_AF_INET, platform::kDatagram, 0));
    const KroNetSockaddrIn port = {.port = kroNetHtons(67)};
    ASSERT_EQ(kroNetBind(squatter.get(), &port, sizeof port), 0);
    EXPECT_EQ(Start(), -1);
  }
  ASSERT_EQ(Start(), 0);
  EXPECT_EQ(Start(KRO_NET_IF_ETH0), base::ErrorCode(0x8041150c));
  EXPECT_EQ(kroNetDhcpdStop(KRO_NET_IF_ETH0), base::ErrorCode(0x8041150b));
  BindFirstClient();
}

TEST_F(ServerTest, StartsAndStopsMayRaceWhileClientsAsk) {
  using namespace net::dhcp;
  {
    const std::jthread clients([this](std::stop_token stop) {
      for (int i = 0; !stop.stop_requested(); ++i) {
        wire_.Broadcast(Datagram({.hardware = Hardware(i % 20)}, kDiscover + "ff"));
        std::this_thread::sleep_for(50us);
      }
    });
    const auto start_and_stop = [this] {
      for (int i = 0; i < 100; ++i) {
        EXPECT_THAT(Start(), testing::AnyOf(0, kAlreadyRunning));
        std::this_thread::sleep_for(i * 10us);
        EXPECT_THAT(kroNetDhcpdStop(KRO_NET_IF_WLAN1), testing::AnyOf(0, kNotRunning));
      }
    };
    const std::jthread threads[] = {std::jthread(start_and_stop), std::jthread(start_and_stop)};
  }
  EXPECT_EQ(Neighbors(), "");
  EXPECT_EQ(kroNetGetSockInfo(-1, nullptr, 0, 0), 0);
  EXPECT_EQ(net::libnet_pool_get_main().usage().used_bytes, 0);
}

}  // namespace
