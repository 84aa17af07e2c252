// Host names, against the lab's router.
#include <gmock/gmock.h>

#include <future>

#include "http/transport/transport_fixture.h"
#include "lab/network_lab.h"
#include "lab/tls_peer.h"
#include "net/libnet/pool.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/libnet/resolver/resolver.h"
#include "net/libnet/resolver/scripted_server.h"
#include "support/first_addresses.h"

namespace http {
namespace {

using testing::AnyOf;

// Runs lookups through the fixture's transport against the name server that UseServer has set
// last. The lookups take their memory from pool_, and the end of a non-blocking one is awaited on
// handle_.
class LookupTest : public TransportFixture {
 protected:
  void SetUp() override {
    TransportFixture::SetUp();
    lab::Run("ip address add 10.7.0.50/24 dev eth0 && ip link set eth0 up");
    lab::AwaitLink("srv0");
    UseServer(net::Ipv4(10, 7, 0, 1));
    pool_ = kroNetPoolCreate("lookups", 16 << 10, 0);
    ASSERT_EQ(
        EpollHandle::Create(std::make_shared<std::pmr::synchronized_pool_resource>(), handle_), 0);
  }
  // Destroying the pool fails while a lookup still uses it. The transport is destroyed only after
  // this, so a test that leaves a lookup pending has to close the transport itself.
  void TearDown() override { EXPECT_EQ(kroNetPoolDestroy(pool_), 0) << "a resolver is left"; }

  void UseServer(KroNetInAddr address) {
    const KroNetDnsInfo info = {{address, 0}};
    ASSERT_GE(kroNetSetDnsInfo(&info, 0), 0);
  }

  void UseSilentServer() {
    lab::Run("ip neighbour add 10.7.0.9 lladdr 02:00:00:00:00:09 dev eth0");
    UseServer(net::Ipv4(10, 7, 0, 9));
  }

  // Returns the final result in both modes. If the lookup would block, a repeated call must say so
  // again, until an event announces the end and TakeLookupEnd collects it. From then on, Resolve
  // returns that same result.
  int32_t Resolve(const char* host) {
    const int32_t result = transport_.Resolve(host, 53, pool_);
    if (result != kWouldBlock) return result;
    EXPECT_EQ(transport_.Resolve(host, 53, pool_), kWouldBlock);
    EXPECT_EQ(transport_.Watch(handle_, 7, KRO_NET_EPOLLOUT), 0);
    EpollHandle::Event event = {};
    EXPECT_EQ(handle_->Wait({&event, 1}, 30'000'000), 1);
    EXPECT_TRUE(event.events & KRO_NET_EPOLLDESCID);
    const int32_t end = transport_.TakeLookupEnd();
    EXPECT_EQ(transport_.Resolve(host, 53, pool_), end);
    return end;
  }

  int32_t pool_ = -1;
  std::shared_ptr<EpollHandle> handle_;
};

TEST_F(LookupTest, FindsAHostOrSaysWhyNot) {
  for (const bool non_blocking : {false, true}) {
    // Otherwise the non-blocking round could be answered from what the blocking round has cached.
    ASSERT_GE(kroNetClearDnsCache(nullptr), 0);
    ASSERT_EQ(transport_.Configure({.non_blocking = non_blocking}), 0);
    EXPECT_EQ(Resolve("unknown.lab"), base::ErrorCode(0x80436009)) << "refused";
    ASSERT_EQ(Resolve("router.lab"), 0);
    int32_t result;
    while ((result = transport_.Connect()) == kWouldBlock) continue;
    EXPECT_EQ(result, 0);
    transport_.Close();
  }
}

TEST_F(LookupTest, AnAddressIsAskedForAnewUnlessItsServerHasProvenItself) {
  using namespace dns_bytes;
  UseServer(net::Ipv4(127, 0, 0, 1));
  QueryLog asked;
  ScriptedServer server(1, &asked, [](const ServedQuery& query) {
    query.Send(query.With({Record(kAskedName, kA, "\x7f\0\0\1"s, 600)}));
  });
  lab::TlsPeer tls_server(lab::MakeCertificate({.name = "a.lab"}));
  const int32_t ssl = kroSslInit(256 << 10);
  const auto connect = [&](uint16_t port) {
    EXPECT_EQ(transport_.Resolve("a.lab", port, pool_), 0);
    return transport_.Connect();
  };
  const auto handshake = [&](bool succeeds) {
    EXPECT_EQ(connect(tls_server.port()), 0);
    tls_server.Accept();
    // The peer needs its own thread, because the transport's handshake blocks this one. The
    // jthread is joined when the lambda returns, so the peer is done before the next step. The
    // cast gives both arms of the conditional the type void.
    std::jthread answer([&] { succeeds ? void(tls_server.Handshake()) : tls_server.Disconnect(); });
    EXPECT_EQ(transport_.PrepareTls({.context = ssl, .server_name = "a.lab"}), 0);
    return transport_.Handshake();
  };
  const auto is_asked_for_anew = [&] {
    transport_.Close();
    // This throws away the queries logged so far, so that only one caused by the next Resolve
    // counts.
    asked.Take();
    EXPECT_EQ(transport_.Resolve("a.lab", port_, pool_), 0);
    return asked.Take() == "1u";
  };

  constexpr uint16_t kNobody = 1;
  // A refused connection, a bare connection and a failed handshake each leave the address
  // unproven, so the next lookup asks the server again. Only after the completed handshake is the
  // known address used without a query.
  EXPECT_EQ(connect(kNobody), net::kConnectionRefused);
  EXPECT_TRUE(is_asked_for_anew());
  EXPECT_EQ(connect(port_), 0);
  EXPECT_TRUE(is_asked_for_anew());
  EXPECT_LT(handshake(false), 0);
  EXPECT_TRUE(is_asked_for_anew());
  EXPECT_EQ(handshake(true), 0);
  EXPECT_FALSE(is_asked_for_anew());
  kroSslTerm(ssl);
}

TEST_F(LookupTest, AHostIsReachedIfOneOfItsAddressesIs) {
  using namespace dns_bytes;
  const std::string refuses = Record(kAskedName, kA, "\x0a\7\0\1"s);
  const std::string is_silent = Record(kAskedName, kA, "\x0a\7\0\x09"s);
  const std::string listens = Record(kAskedName, kA, "\x7f\0\0\1"s);
  // This call is needed for its neighbour entry. The name server it sets is replaced at once by
  // the scripted one.
  UseSilentServer();
  UseServer(net::Ipv4(127, 0, 0, 1));
  QueryLog asked;
  ScriptedServer server(1, &asked, [&](const ServedQuery& query) {
    // A DNS query carries the labels of a name as plain text, so a search of its bytes tells
    // silent.lab from refuses.lab.
    const bool one_is_silent = query.bytes.find("silent") != query.bytes.npos;
    query.Send(query.With({one_is_silent ? is_silent : refuses, listens}));
  });
  const auto first_addresses = [] { return FirstAddresses("silent.lab"); };

  // An abort says nothing about the address. The first lookup notices the new name server, and
  // forgets what was known about addresses. After that, the order is certain.
  constexpr KroNetInAddr kListens = net::Ipv4(127, 0, 0, 1);
  first_addresses();
  // With the listener rated down, the silent address is tried first, and Connect hangs there until
  // the abort.
  net::RateServer({kListens}, net::Rating::kUseless);
  ASSERT_EQ(transport_.Resolve("silent.lab", port_, pool_), 0);
  auto connect = std::async(std::launch::async, [&] { return transport_.Connect(); });
  while (transport_.status().socket < 0) std::this_thread::yield();
  transport_.Abort();
  EXPECT_THAT(connect.get(), AnyOf(kAborted, net::kAborted));
  transport_.ForgetAbort();
  EXPECT_EQ(first_addresses(), std::set{net::Ipv4(10, 7, 0, 9)});

  ASSERT_EQ(transport_.Configure({.connect_timeout = 300'000}), 0);
  ASSERT_EQ(transport_.Resolve("silent.lab", port_, pool_), 0);
  // The attempt at the silent address runs into the connect timeout, and Connect then goes on to
  // the listener instead of failing.
  EXPECT_EQ(transport_.Connect(), 0);
  net::RateServer(transport_.server(), net::Rating::kUseless);
  EXPECT_EQ(first_addresses(), std::set{net::Ipv4(10, 7, 0, 9)}) << "it may only be restarting";
  net::RateServer(transport_.server(), net::Rating::kUseful);
  EXPECT_EQ(first_addresses(), std::set{kListens});

  transport_.Close();
  ASSERT_EQ(transport_.Configure({.non_blocking = true}), 0);
  // Rated down again, the listener comes after the refusing address, so the non-blocking Connect
  // has to get past a refusal.
  net::RateServer({kListens}, net::Rating::kUseless);
  ASSERT_EQ(Resolve("refuses.lab"), 0);
  int32_t result;
  while ((result = transport_.Connect()) == kWouldBlock) continue;
  EXPECT_EQ(result, 0);
}

TEST_F(LookupTest, ALookupThatGetsNoAnswerCanBeAbortedOrGivenUp) {
  UseSilentServer();
  // Each round waits until the transport shows a resolver, so the abort meets a lookup that has
  // begun. ForgetAbort is needed before the next round, whose Resolve would otherwise fail at
  // once.
  for (int round = 0; round < 50; ++round) {
    auto lookup = std::async(std::launch::async, [&] { return Resolve("router.lab"); });
    while (transport_.status().resolver < 0) std::this_thread::yield();
    transport_.Abort();
    EXPECT_THAT(lookup.get(), AnyOf(kAborted, net::kAborted));
    transport_.ForgetAbort();
  }

  ASSERT_EQ(transport_.Configure({.non_blocking = true}), 0);
  ASSERT_EQ(transport_.Resolve("router.lab", 53, pool_), kWouldBlock);
  // Close gives up the pending lookup, and the next Resolve can start a new one.
  transport_.Close();

  ASSERT_EQ(transport_.Resolve("router.lab", 53, pool_), kWouldBlock);
  transport_.Abort();
  // The abort comes before the watch, yet a wait with a timeout of 0 must find it, or a caller
  // that watches too late would sleep on.
  ASSERT_EQ(transport_.Watch(handle_, 7, KRO_NET_EPOLLIN), 0);
  EpollHandle::Event event;
  EXPECT_EQ(handle_->Wait({&event, 1}, 0), 1);
  EXPECT_EQ(transport_.Resolve("router.lab", 53, pool_), kAborted);
  transport_.Close();
}

}  // namespace
}  // namespace http
