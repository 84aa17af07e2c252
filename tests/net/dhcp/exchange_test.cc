// The client with a server that the test plays: one that is slow, odd or hostile.
#include <set>

#include "base/text.h"
#include "net/dhcp/client_fixture.h"
#include "net/libnet/clock.h"
#include "net/libnet/random.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

const std::string kServer = "36040a070001";
const std::string kOtherServer = "36040a070002";
const std::string kOffer = "350102";
const std::string kAck = "350105";
const std::string kNak = "350106";
const std::string kHour = "330400000e10";
const std::string kSubnet = "0104ffffff00 03040a070001";

class ExchangeTest : public ClientTest {
 protected:
  ExchangeTest() { KillRouter(); }

  Bytes Reply(const std::string& options, const std::string& server = "0.0.0.0") const {
    return Datagram({.operation = 2, .xid = last_.xid(), .yours = address_, .server = server},
                    options + "ff");
  }

  // Takes packets up to the next message of this kind. Later replies answer that message. On a slow
  // machine, the message before it may be repeated first.
  void Expect(const std::string& what, std::chrono::milliseconds limit = 0ms,
              std::chrono::milliseconds step = 100ms) {
    do {
      last_ = wire_.Next(limit, step);
    } while (last_.what != what && last_.what != "nothing");
    ASSERT_EQ(last_.what, what);
  }

  void BeginRequesting(const std::string& offered = kSubnet) {
    ASSERT_EQ(Start(), 0);
    Expect("DISCOVER");
    wire_.Send(Reply(kOffer + kServer + offered));
    Expect("REQUEST");
  }

  void Acknowledge(const std::string& options) {
    wire_.Send(Reply(kAck + kServer + options));
    wire_.Pass(500ms);
    wire_.TakeAll();
  }

  void Bind(const std::string& times = kHour) {
    BeginRequesting();
    Acknowledge(times);
    ASSERT_EQ(events_.Take(), "7 0");
  }

  void Stop() {
    ASSERT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
    wire_.TakeAll();
    events_.Take();
  }

  std::string address_ = "10.7.0.50";
  Packet last_;
};

TEST_F(ExchangeTest, WhoKnowsTheDelaysCannotTellTheTransactionId) {
  std::set<uint32_t> ids;
  for (int i = 0; i < 3; ++i) {
    {
      base::Lock hold(net::library_lock);
      net::libnet_random_initialize(1);
    }
    ASSERT_EQ(Start(), 0);
    Expect("DISCOVER");
    ids.insert(last_.xid());
    Stop();
  }
  EXPECT_EQ(ids.size(), 3u);
}

TEST_F(ExchangeTest, WithoutAServerAutoIpBeginsAndTheSearchGoesOn) {
  ASSERT_EQ(Start(), 0);
  Expect("DISCOVER");
  for (int i = 0; i < 15; ++i) {
    const Packet next = wire_.Next(3s);
    EXPECT_EQ(next.what, "DISCOVER");
    EXPECT_EQ(next.xid(), last_.xid());
    EXPECT_TRUE(Follows(std::exchange(last_, next), next, 1500ms, 2500ms));
  }
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(wire_.Next(2s).what, "who has 169.254.1.3, tell 169.254.1.3");
  }
  const Packet slow = wire_.Next(21s);
  EXPECT_TRUE(Follows(last_, slow, 20s, 20s));
  EXPECT_EQ(events_.Take(), "7 6");
  EXPECT_EQ(Addresses("eth0"), "169.254.1.3/16");

  wire_.Send(Reply(kOffer + kServer + kSubnet));
  Acknowledge(kHour);
  EXPECT_EQ(events_.Take(), "7 0");
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24");
  EXPECT_EQ(AutoipInfo().state, KRO_NET_DHCP_AUTOIP_GIVEN_UP);
  EXPECT_THAT(Routes(), HasSubstr("224.0.0.0/4 dev eth0"));
}

TEST_F(ExchangeTest, AutoIpBesideDhcpKeepsItsAddressWhenALeaseComesLater) {
  parameters_.flags |= KRO_NET_DHCP_FLAG_AUTOIP_TOO;
  ASSERT_EQ(Start(), 0);
  Expect("DISCOVER");
  for (int i = 0; i < 3; ++i) wire_.Pass(1s);
  ASSERT_EQ(events_.Take(), "7 6");
  wire_.Send(Reply(kOffer + kServer + kSubnet));
  Acknowledge(kHour);
  EXPECT_EQ(events_.Take(), "7 0");
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24 169.254.1.3/16");
}

TEST_F(ExchangeTest, FourUnansweredRequestsLeadBackToTheSearch) {
  BeginRequesting();
  for (const auto delay : {4s, 8s, 16s, 32s}) {
    const Packet next = wire_.Next(35s, 250ms);
    EXPECT_EQ(next.what, delay == 32s ? "DISCOVER" : "REQUEST");
    EXPECT_EQ(next.xid(), last_.xid());
    EXPECT_TRUE(Follows(std::exchange(last_, next), next, delay - 1s, delay + 1s));
  }
  EXPECT_EQ(AutoipInfo().state, KRO_NET_DHCP_AUTOIP_PROBING);
}

TEST_F(ExchangeTest, ASilentServerIsAskedAgainOnlyIfThereIsNoOther) {
  for (const std::string& next_server : {kOtherServer, kServer}) {
    BeginRequesting();
    while (last_.what == "REQUEST") last_ = wire_.Next(35s, 250ms);
    wire_.Send(Reply(kOffer + kServer));
    if (next_server == kServer) Expect("DISCOVER", 5s);
    wire_.Send(Reply(kOffer + next_server));
    Expect("REQUEST");
    EXPECT_THAT(last_.options(), HasSubstr(next_server));
    wire_.Send(Reply(kNak + next_server));
    Expect("DISCOVER");
    wire_.Send(Reply(kOffer + kServer));
    Expect("REQUEST");
    EXPECT_THAT(last_.options(), HasSubstr(kServer)) << "it is passed over only once";
    Stop();
  }
}

TEST_F(ExchangeTest, AnAckAtTheLastMomentHolds) {
  // The client waits 31 to 33 seconds after its fourth REQUEST. The seed makes that time the same
  // in each round. The ACK comes a little later in each round, so the last ACK that is accepted
  // arrives just before the time is up, and its ARP check ends after that.
  for (auto wait = 30'400ms;; wait += 200ms) {
    BeginRequesting();
    for (const auto delay : {5s, 9s}) wire_.Pass(delay);
    {
      base::Lock hold(net::library_lock);
      net::libnet_random_initialize(1);
    }
    wire_.Pass(17s);
    wire_.TakeAll();
    wire_.Pass(wait);
    wire_.Send(Reply(kAck + kServer + kHour));
    if (wire_.Take().what == "DISCOVER") break;
    wire_.Pass(500ms);
    ASSERT_THAT(wire_.TakeAll(), ElementsAre());
    ASSERT_EQ(events_.Take(), "7 0");
    Stop();
  }
}

TEST_F(ExchangeTest, TheAddressIsSetHalfASecondAfterTheAck) {
  BeginRequesting();
  const int64_t before = net::MonotonicTime();
  wire_.Send(Reply(kAck + kServer + kHour));
  wire_.Send(Reply(kNak + kServer));  // too late
  const int64_t after = net::MonotonicTime();
  for (;; wire_.Pass(20ms)) {
    const int64_t now = net::MonotonicTime();
    wire_.Pass(0ms);
    if (Info().state != KRO_NET_DHCP_STATE_REQUESTING) break;
    ASSERT_LE(now - after, 500'000);
  }
  EXPECT_GE(net::MonotonicTime() - before, 499'000);
  EXPECT_EQ(events_.Take(), "7 0");
}

TEST_F(ExchangeTest, RepliesThatAreNotForThisMomentAreIgnored) {
  ASSERT_EQ(Start(), 0);
  Expect("DISCOVER");
  const std::string offer = kOffer + kServer + "ff";
  const Bytes kWhileSelecting[] = {
      Datagram({.operation = 1, .xid = last_.xid(), .yours = address_}, offer),
      Datagram({.operation = 2, .xid = last_.xid() + 1, .yours = address_}, offer),
      Reply(kOffer, "10.7.0.1"),
      Reply(kAck + kServer + kHour),
  };
  for (const Bytes& reply : kWhileSelecting) wire_.Send(reply);
  for (const char* no_host : {"0.0.0.0", "127.0.0.2", "239.1.1.1", "255.255.255.255"}) {
    wire_.Send(Datagram({.operation = 2, .xid = last_.xid(), .yours = no_host}, offer));
  }
  Wire other_cable(Wire::kClient, "wlan0", "ap0");
  other_cable.Send(Reply(kOffer + kServer));
  ASSERT_EQ(Info().state, KRO_NET_DHCP_STATE_SELECTING);

  wire_.Send(Reply(kOffer + kServer));
  Expect("REQUEST");
  const Bytes kWhileRequesting[] = {
      Reply(kOffer + kOtherServer),           Reply(kAck + kServer),
      Reply(kAck + kServer + "330400000000"), Reply(kAck + kHour),
      Reply(kNak + kOtherServer, "10.7.0.1"), Reply(kNak, "10.7.0.2"),
  };
  for (const Bytes& reply : kWhileRequesting) wire_.Send(reply);
  wire_.Announce("10.7.0.51");
  wire_.Announce("10.7.0.50", "020000000001");
  other_cable.Announce("10.7.0.50");
  const Packet repeated = wire_.Next(6s);
  EXPECT_EQ(repeated.options(), last_.options());

  Acknowledge(kHour);
  wire_.Send(Reply(kNak + kServer));
  wire_.Announce("10.7.0.50");
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_BOUND);
  EXPECT_EQ(events_.Take(), "7 0");
}

TEST_F(ExchangeTest, ARefusalOrAConflictBeforeTheAckBeginsANewSearch) {
  BeginRequesting();
  const auto expect_new_search = [this] {
    const uint32_t xid = last_.xid();
    Expect("DISCOVER", 2s);
    EXPECT_NE(last_.xid(), xid);
    wire_.Send(Reply(kOffer + kServer));
    Expect("REQUEST");
  };
  wire_.Send(Reply(kNak + kServer));
  expect_new_search();
  wire_.Send(Reply(kNak, "10.7.0.1"));
  expect_new_search();
  wire_.Announce("10.7.0.50");
  Expect("DECLINE");
  expect_new_search();
  EXPECT_THAT(events_.Take(), HasSubstr("5:80411503"));
}

TEST_F(ExchangeTest, OnlyTheFirstRefusalInARowIsFollowedByASearchAtOnce) {
  BeginRequesting();
  for (int lease = 0; lease < 2; ++lease) {
    wire_.Send(Reply(kNak + kServer));
    EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_SELECTING);
    Expect("DISCOVER");
    for (const bool conflict : {false, true}) {
      wire_.Send(Reply(kOffer + kServer));
      Expect("REQUEST");
      const Packet request = last_;
      conflict ? wire_.Announce(address_) : wire_.Send(Reply(kNak + kServer));
      Expect("DISCOVER", 2s);
      EXPECT_TRUE(Follows(request, last_, 1s, 1min));
    }
    wire_.Send(Reply(kOffer + kServer));
    Acknowledge(kHour);
    wire_.Pass(1h);
    Expect("DISCOVER");
    wire_.Send(Reply(kOffer + kServer));
  }
}

TEST_F(ExchangeTest, APreferredAddressIsAskedForOnce) {
  parameters_.requestedAddress = net::Ipv4(10, 7, 0, 9);
  ASSERT_EQ(Start(), 0);
  Expect("DISCOVER");
  EXPECT_THAT(last_.options(), HasSubstr("350101 32040a070009 3d07"));
  wire_.Send(Reply(kOffer + kServer));
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_SELECTING);
  wire_.TakeAll();
  Expect("DISCOVER", 3s);
  EXPECT_THAT(last_.options(), HasSubstr("350101 3d07"));
  Stop();

  address_ = "10.7.0.9";
  Bind();
  EXPECT_EQ(Addresses("eth0"), "10.7.0.9/24");
}

TEST_F(ExchangeTest, NamesAreSentWithTheirZeroBytes) {
  const auto text = [](size_t size) { return base::ToHex(Bytes(size, 'x')) + "00"; };
  const struct {
    size_t host_name, vendor_class;
    uint32_t flags;
    std::string options;
    size_t size;
  } kCases[] = {
      {2, 0, 0, "0c03787800 3c044b583900 ff", 300},
      {0, 0, KRO_NET_DHCP_FLAG_NO_DEFAULT_VENDOR_CLASS, "ff", 300},
      {254, 14, 0, "0cff" + text(254) + " 3c0f" + text(14) + " ff", 548},
  };
  for (const auto& [host_name, vendor_class, flags, options, size] : kCases) {
    base::CopyTerminated(parameters_.hostName, std::string(host_name, 'x'));
    base::CopyTerminated(parameters_.vendorClass, std::string(vendor_class, 'x'));
    parameters_.flags = flags;
    BeginRequesting();
    EXPECT_THAT(last_.options(), testing::EndsWith("3d0701020000000001 " + options));
    EXPECT_EQ(last_.datagram.size(), size);
    Stop();
  }
}

TEST_F(ExchangeTest, TheAckCountsBeforeTheOffer) {
  const struct {
    std::string address, offered, acknowledged, with_netmask, router, dns;
  } kCases[] = {
      {"10.0.0.5", "", "", "10.0.0.5/8", "", "0.0.0.0 0.0.0.0"},
      {"172.16.0.5", "", "0304ac100001", "172.16.0.5/16", "172.16.0.1", "0.0.0.0 0.0.0.0"},
      {"192.168.0.5", "", "060401010101", "192.168.0.5/24", "", "1.1.1.1 0.0.0.0"},
      {"10.7.0.5", "", "0104fffffff0", "10.7.0.5/28", "", "0.0.0.0 0.0.0.0"},
      {"10.7.0.5", kSubnet + "060401010101", "0104ffff0000 03040a070002 06080202020203030303",
       "10.7.0.5/16", "10.7.0.2", "2.2.2.2 3.3.3.3"},
      {"10.7.0.5", kSubnet + "06080101010103030303", "", "10.7.0.5/24", "10.7.0.1",
       "1.1.1.1 3.3.3.3"},
      {"10.7.0.5", kSubnet, "06080000000003030303", "10.7.0.5/24", "10.7.0.1", "3.3.3.3 0.0.0.0"},
  };
  for (const auto& [address, offered, acknowledged, with_netmask, router, dns] : kCases) {
    address_ = address;
    BeginRequesting(offered);
    Acknowledge(kHour + acknowledged);
    EXPECT_EQ(Addresses("eth0"), with_netmask);
    EXPECT_EQ(lab::Run("ip route show default | awk '{printf $3}'"), router);
    EXPECT_EQ(DnsServers(), dns);
    Stop();
  }
}

TEST_F(ExchangeTest, EachAckTellsTheSettingsAnew) {
  Bind(kHour + "0608060606060a070001");  // someone was faster than the router
  EXPECT_EQ(DnsServers(), "6.6.6.6 10.7.0.1");
  const struct {
    std::string acknowledged, events, address, router, dns;
  } kCases[] = {
      {"06040a070001", "3 2 7 0", "10.7.0.50/24", "10.7.0.1", "10.7.0.1 0.0.0.0"},
      {"06040a070001" + kSubnet, "3 2", "10.7.0.50/24", "10.7.0.1", "10.7.0.1 0.0.0.0"},
      {"", "3 2", "10.7.0.50/24", "10.7.0.1", "10.7.0.1 0.0.0.0"},
      {"03040a070002", "3 2 7 0", "10.7.0.50/24", "10.7.0.2", "10.7.0.1 0.0.0.0"},
      {"0104ffff0000", "3 2 7 0", "10.7.0.50/16", "10.7.0.2", "10.7.0.1 0.0.0.0"},
  };
  for (const auto& [acknowledged, events, address, router, dns] : kCases) {
    wire_.Pass(30min);
    Expect("REQUEST");
    wire_.Send(Reply(kAck + kServer + kHour + acknowledged));
    EXPECT_EQ(events_.Take(), events);
    EXPECT_EQ(Addresses("eth0"), address);
    EXPECT_EQ(lab::Run("ip route show default | awk '{printf $3}'"), router);
    EXPECT_EQ(DnsServers(), dns);
    EXPECT_THAT(Routes(), HasSubstr("224.0.0.0/4 dev eth0"));
  }
}

TEST_F(ExchangeTest, OwnDnsServersReplaceThoseOfTheLease) {
  parameters_ = {{net::Ipv4(9, 9, 9, 9), net::Ipv4(8, 8, 8, 8)}, "", "", 0, parameters_.flags};
  parameters_.flags |= KRO_NET_DHCP_FLAG_OWN_DNS;
  Bind(kHour + "060401010101");
  EXPECT_EQ(DnsServers(), "9.9.9.9 8.8.8.8");
}

TEST_F(ExchangeTest, AnAddressThatTheInterfaceDoesNotTakeIsAnError) {
  // The interface disappears at the last moment.
  const auto callback = [](void* log, int32_t event, int32_t code) {
    if (event == KRO_NET_DHCP_EVENT_BEFORE_ADDRESS) lab::Run("ip link delete eth0");
    EventLog::Note(log, event, code);
  };
  ASSERT_EQ(kroNetDhcpStart(KRO_NET_IF_ETH0, callback, &events_, 0, 0, &parameters_), 0);
  Expect("DISCOVER");
  wire_.Send(Reply(kOffer + kServer));
  wire_.Broadcast(Reply(kAck + kServer + kHour));
  EXPECT_TRUE(events_.Await("7 5:80411307"));
  EXPECT_THAT(Info(), testing::FieldsAre(1, 0, 0, 0, 0));
}

TEST_F(ExchangeTest, LongLeasesEndOnTimeAndInfiniteOnesNever) {
  Bind("33040083d600 3a04ffffffff 3b04ffffffff");  // 100 days
  wire_.Pass(100 * 24h - 1min);
  EXPECT_EQ(events_.Take(), "");
  wire_.Pass(1min);
  EXPECT_EQ(events_.Take(), "5:80411504");
  Stop();

  Bind("3304ffffffff 3a04ffffffff 3b04ffffffff");
  wire_.Pass(140 * 366 * 24h);
  EXPECT_EQ(events_.Take(), "");
}

TEST_F(ExchangeTest, AnyServerMayExtendTheLeaseAndThenEndIt) {
  Bind();
  wire_.Pass(3150s);
  EXPECT_EQ(events_.Take(), "3 4");
  Expect("REQUEST");
  wire_.Send(Reply(kAck + kOtherServer + kHour));  // too late for the renewal
  Expect("REQUEST");
  wire_.Send(Reply(kAck + kHour));
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_REBINDING);

  address_ = "10.7.0.77";
  wire_.Send(Reply(kAck + kOtherServer + "3304000003e8 03040a070002"));
  EXPECT_EQ(events_.Take(), "2 7 0");
  EXPECT_THAT(Info(), testing::FieldsAre(3, 1000, 0x0a070001, 0x0a070032, 0xffffff00));
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24");
  EXPECT_THAT(Routes(), HasSubstr("default via 10.7.0.2"));

  wire_.Pass(500s);
  Expect("REQUEST");
  wire_.Send(Reply(kNak + kServer));
  EXPECT_EQ(events_.Take(), "3");
  wire_.Send(Reply(kNak + kOtherServer));
  EXPECT_EQ(events_.Take(), "5:80411504");
}

TEST_F(ExchangeTest, ALeaseIsConfirmedAfterTheLinkWasAway) {
  Bind();
  net::dhcp::ConfirmLease(KRO_NET_IF_ETH0);
  Expect("REQUEST");
  EXPECT_THAT(last_.options(), HasSubstr("350103 32040a070032 370401030f06 3d07"));
  for (const auto delay : {2s, 2s, 2s, 2s, 20s, 20s}) {
    const Packet before = last_;
    Expect("REQUEST", 21s);
    EXPECT_TRUE(Follows(before, last_, delay - 500ms, delay + 500ms));
    EXPECT_EQ(wire_.Take().what, "DISCOVER");
  }
  wire_.Send(Reply(kAck + kServer + kHour));
  EXPECT_EQ(events_.Take(), "4 2");
  wire_.Send(Reply(kOffer + kServer));
  wire_.Pass(20s);
  EXPECT_THAT(wire_.TakeAll(), ElementsAre());
  EXPECT_EQ(Info().state, KRO_NET_DHCP_STATE_BOUND);
}

TEST_F(ExchangeTest, AnyServerThatIsAskedMayEndTheLease) {
  const auto confirm = [] { net::dhcp::ConfirmLease(KRO_NET_IF_ETH0); };
  const auto rebind = [this] { wire_.Pass(3150s); };
  const std::tuple<std::function<void()>, std::string, std::string> kCases[] = {
      {confirm, kNak, "4 5:80411504"},
      {confirm, kOffer, "4 5:80411504"},
      {rebind, kNak, "3 4 5:80411504"},
      {rebind, kOffer, "3 4"},
  };
  confirm();  // there is no unit yet
  for (const auto& [ask, answer, events] : kCases) {
    Bind();
    ask();
    for (Packet sent; (sent = wire_.Take()).what == "REQUEST";) last_ = sent;
    wire_.Send(Reply(answer + kOtherServer));
    EXPECT_EQ(events_.Take(), events);
    Stop();
  }
}

TEST_F(ExchangeTest, OnlyALeaseIsReleased) {
  parameters_.flags = 0;
  BeginRequesting();
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_THAT(wire_.TakeAll(), Not(testing::Contains("RELEASE")));
  // A message to the server 0.0.0.0 would not show on the cable.
  EXPECT_EQ(lab::Run("awk '/^Udp: [0-9]/ {printf $5}' /proc/net/snmp"), "0") << "datagrams sent";
}

TEST_F(ExchangeTest, DamagedPacketsDoNoHarm) {
  lab::Run("ip link set eth0 mtu 3000; ip -n world link set srv0 mtu 3000");
  ASSERT_EQ(Start(), 0);
  Expect("DISCOVER");
  std::mt19937 random(1);
  const std::string lease = kServer + kSubnet + "330400000078 3a040000003c 06080a0700010a070002";
  std::set<int32_t> states;
  // Each message belongs to the current transaction, so that the damage reaches every state.
  const auto send = [&](Bytes datagram) {
    for (Packet sent; (sent = wire_.Take()).what != "nothing";) {
      if (!sent.datagram.empty()) last_ = sent;
    }
    if (datagram.size() >= 8) std::copy_n(&last_.datagram[4], 4, &datagram[4]);
    wire_.Send(datagram);
    states.insert(Info().state);
  };
  const auto offers = Damaged(Reply(kOffer + lease), 300, random);
  const auto acks = Damaged(Reply(kAck + lease), 300, random);
  const auto naks = Damaged(Reply(kNak + lease), 300, random);
  for (size_t i = 0; i < offers.size(); ++i) {
    send(offers[i]);
    if (random() % 4 == 0) send(naks[i]);
    wire_.Pass(std::chrono::seconds(random() % 2 == 0 ? 0 : random() % 70));
    send(acks[i]);
    // A damaged lease time may be one of years.
    if (Info().leaseTime > 120) {
      Stop();
      ASSERT_EQ(Start(), 0);
    }
  }
  EXPECT_THAT(states, testing::IsSupersetOf({1, 2, 3, 4, 5}));
  Stop();

  BeginRequesting();
  const Bytes conflict =
      FromHex("0001 0800 06 04 0002 020000000099 0a070032 000000000000 00000000");
  for (auto end = conflict.begin() + 1; end != conflict.end(); ++end) {
    wire_.SendArp(Bytes(conflict.begin(), end));
  }
  for (size_t i = 0; i < 6; ++i) {
    Bytes foreign = conflict;
    foreign[i] ^= 0x10;
    wire_.SendArp(foreign);
  }
  Acknowledge(kHour);
  EXPECT_EQ(events_.Take(), "7 0");
  EXPECT_EQ(Addresses("eth0"), "10.7.0.50/24");
}

}  // namespace
