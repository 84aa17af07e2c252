// Tests resolvers from their creation to their end, with other threads in between.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <future>
#include <thread>

#include "platform/clock.h"
#include "resolver_fixture.h"
#include "scripted_server.h"

namespace {

using namespace dns_bytes;
using namespace std::chrono_literals;

constexpr int32_t kAsync = KRO_NET_RESOLVER_ASYNC;
constexpr int32_t kLongTime = 200'000'000;

class ResolverTest : public ResolverFixture {
 protected:
  ResolverTest() { UseServers(1); }

  uint32_t Start(const char* host, int32_t flags = 0) {
    return Code(kroNetResolverStartNtoa(resolver_, host, &address_, kLongTime, 0, flags));
  }
  uint32_t StartReverse() {
    const KroNetInAddr loopback = net::Ipv4(127, 0, 0, 1);
    char host[16];
    return Code(kroNetResolverStartAton(resolver_, &loopback, host, sizeof host, 0, 0, 0));
  }

  // Continues the lookup until its socket is a stream that tries to connect.
  void AwaitConnecting() {
    for (;;) {
      ASSERT_EQ(NextEvent(1000), 0u);
      KroNetSockInfo sockets[8];
      for (const auto& info : std::span(sockets, kroNetGetSockInfo(-1, sockets, 8, 0))) {
        if (info.tcp_state == 4) return;
      }
    }
  }

  QueryLog log_;
  KroNetInAddr address_ = 0;
};

TEST_F(ResolverTest, RefusesWrongArguments) {
  char host[16];
  int32_t result;
  const int32_t none = set_.get();
  const std::pair<int32_t, uint32_t> kCases[] = {
      {kroNetResolverCreate("r", pool_, 1), 0x80410116},
      {kroNetResolverCreate(nullptr, pool_, 0), 0x80410116},
      {kroNetResolverCreate(std::string(32, 'r').c_str(), pool_, 0), 0x8041013f},
      {kroNetResolverCreate("r", pool_ + 1, 0), 0x80410109},
      {kroNetResolverStartNtoa(none, "a", &address_, 999'999, 0, 0), 0x80410116},
      {kroNetResolverStartNtoa(none, nullptr, &address_, 0, 0, 0), 0x80410109},
      {kroNetResolverStartNtoa(resolver_, "a", nullptr, 0, 0, 0), 0x80410116},
      {Start(nullptr), 0x80410116},
      {Start("a", 2), 0x80410116},
      {Start("a..lab"), 0x80410116},
      {Start((std::string(192, 'a') + ".lab").c_str()), 0x80410116},
      {kroNetResolverStartAton(resolver_, &address_, host, 16, 0, 0, 0x10000), 0x80410116},
      {kroNetResolverStartAton(resolver_, &address_, host, 0, 0, 0, 0), 0x80410116},
      {kroNetResolverStartAton(resolver_, &address_, nullptr, 16, 0, 0, 0), 0x80410116},
      {kroNetResolverStartAton(resolver_, nullptr, host, 16, 0, 0, 0), 0x80410116},
      {kroNetResolverGetError(resolver_, nullptr), 0x80410116},
      {kroNetResolverGetError(none, &result), 0x80410109},
      {kroNetResolverAbort(resolver_, 4), 0x80410116},
      {kroNetResolverAbort(none, 0), 0x80410109},
      {kroNetResolverDestroy(none), 0x80410109},
      {kroNetResolverStartAton6(resolver_, host, host, 16, 0, 0, 0), 0x8041012f},
      {kroNetResolverStartNtoa6(resolver_, "a", host, 0, 0, 0), 0x8041012f},
  };
  for (const auto& row : kCases) EXPECT_EQ(Code(row.first), row.second) << &row - kCases;
  EXPECT_EQ(*kroNetErrnoLoc(), 47);
}

TEST_F(ResolverTest, LivesInItsPool) {
  const int32_t pool = kroNetPoolCreate("small", 4096, 0);
  std::vector<int32_t> resolvers;
  int32_t result;
  while ((result = kroNetResolverCreate("r", pool, 0)) >= 0) resolvers.push_back(result);
  EXPECT_EQ(Code(result), 0x804101c9);
  EXPECT_GE(resolvers.size(), 2u);
  for (int32_t resolver : resolvers) {
    EXPECT_EQ(Code(kroNetPoolDestroy(pool)), 0x80410142);
    EXPECT_EQ(kroNetResolverDestroy(resolver), 0);
  }
  EXPECT_EQ(kroNetPoolDestroy(pool), 0);
  EXPECT_EQ(kroNetGetSockInfo(-1, nullptr, 0, 0), 2) << "no id is left open";
}

TEST_F(ResolverTest, AnAbortMayWaitForTheNextStartOfItsKind) {
  EXPECT_EQ(Code(kroNetResolverAbort(resolver_, 0)), 0x8041010f);
  EXPECT_EQ(kroNetResolverAbort(resolver_, 1), 0);
  EXPECT_EQ(StartReverse(), 0u);
  EXPECT_EQ(Start("localhost"), 0x80410104);
  EXPECT_EQ(LastResult(), 0x80410104);
  EXPECT_EQ(Start("localhost"), 0u);

  EXPECT_EQ(kroNetResolverAbort(resolver_, 0), 0);
  EXPECT_EQ(kroNetResolverAbort(resolver_, 2), 0);
  EXPECT_EQ(Start("localhost"), 0u);
  EXPECT_EQ(StartReverse(), 0x80410104);
  EXPECT_EQ(StartReverse(), 0u);
}

TEST_F(ResolverTest, AbortsALookupThatWaitsInASet) {
  std::promise<ServedQuery> asked;
  ScriptedServer server(1, &log_, [&](const ServedQuery& query) { asked.set_value(query); });
  ASSERT_EQ(Start("a.lab", kAsync), 0u);
  Answer(asked.get_future().get());
  EXPECT_EQ(Start("localhost"), 0x804101dd);
  EXPECT_EQ(Code(kroNetResolverDestroy(resolver_)), 0x804101dd);

  EXPECT_EQ(kroNetResolverAbort(resolver_, 0), 0);
  EXPECT_EQ(NextEvent(), KRO_NET_EPOLLABORT);
  EXPECT_EQ(NextEvent(0), 0u);
  // Another thread's wait may have taken this event just before the abort.
  EXPECT_FALSE(net::libnet_resolver_descriptor_cb({.ident = static_cast<uint64_t>(resolver_)}));
  EXPECT_EQ(LastResult(), 0x80410104);
  EXPECT_EQ(address_, 0u);
  EXPECT_EQ(kroNetResolverDestroy(resolver_), 0);
}

TEST_F(ResolverTest, ABlockedLookupLeavesTheLayerToOthers) {
  std::promise<void> asked;
  ScriptedServer server(1, &log_, [&](const ServedQuery&) { asked.set_value(); });
  auto lookup = std::async(std::launch::async, [this] { return Start("a.lab"); });
  asked.get_future().wait();
  EXPECT_EQ(Start("localhost"), 0x804101dd);
  EXPECT_EQ(Code(kroNetResolverDestroy(resolver_)), 0x804101dd);
  EXPECT_TRUE(net::libnet_resolver_descriptor_cb({.ident = static_cast<uint64_t>(resolver_)}));
  EXPECT_EQ(kroNetResolverAbort(resolver_, 1), 0);
  EXPECT_EQ(lookup.get(), 0x80410104);
  EXPECT_EQ(Start("localhost"), 0u) << "that abort has been used";
}

// A lost abort would leave the lookup waiting for minutes.
TEST_F(ResolverTest, NoAbortIsLostAndNoDestroyComesTooEarly) {
  ScriptedServer server(1, &log_, [](const ServedQuery& query) {
    for (int i = 0; i < 3; ++i) query.Send("makes it wake and wait again");
  });
  for (int i = 0; i < 300; ++i) {
    const int32_t resolver = kroNetResolverCreate("racing", pool_, 0);
    std::atomic<bool> running = false;
    auto lookup = std::async(std::launch::async, [&] {
      running = true;
      return Code(kroNetResolverStartNtoa(resolver, "a.lab", &address_, kLongTime, 0, 0));
    });
    while (!running) std::this_thread::yield();
    const auto moment = std::chrono::steady_clock::now() + i % 100 * 2us;
    while (std::chrono::steady_clock::now() < moment) continue;
    ASSERT_EQ(kroNetResolverAbort(resolver, 1), 0);
    while (Code(kroNetResolverDestroy(resolver)) == 0x804101dd) std::this_thread::sleep_for(10us);
    const uint32_t result = lookup.get();
    ASSERT_TRUE(result == 0x80410104 || result == 0x80410109) << result;
  }
}

TEST_F(ResolverTest, OneWaitMovesManyLookupsOnWhileOthersBlock) {
  ScriptedServer server(1, &log_, [](const ServedQuery& query) {
    query.Send(query.With({Address(query.bytes[13], 600)}));
  });
  const auto host = [](int i) { return std::string(1, 'a' + i % 26) + std::to_string(i % 70); };
  const auto work = [&](int32_t flags) {
    const net::Socket set(kroNetEpollCreate("own", 0));
    int32_t resolvers[3];
    for (int32_t& resolver : resolvers) {
      resolver = kroNetResolverCreate("own", pool_, 0);
      const KroNetEpollEvent event = {KRO_NET_EPOLLIN};
      kroNetEpollControl(set.get(), KRO_NET_EPOLL_CTL_ADD, resolver, &event);
    }
    for (int i = 0; i < 100; ++i) {
      KroNetInAddr addresses[3] = {};
      for (int k = 0; k < 3; ++k) {
        ASSERT_EQ(kroNetResolverStartNtoa(resolvers[k], host(i + k).c_str(), &addresses[k],
                                          kLongTime, 0, flags),
                  0);
      }
      KroNetEpollEvent events[3];
      for (int left = flags == kAsync ? 3 : 0; left > 0;) {
        left -= kroNetEpollWait(set.get(), events, 3, -1);
      }
      for (int k = 0; k < 3; ++k) ASSERT_EQ(addresses[k], net::Ipv4(1, 2, 3, host(i + k)[0]));
    }
  };
  const std::jthread threads[] = {std::jthread(work, 0), std::jthread(work, kAsync),
                                  std::jthread(work, kAsync)};
}

// The server's replies over UDP are truncated, and it leaves TCP connections unanswered until the
// test accepts the first one.
class SlowConnectionTest : public ResolverTest {
 protected:
  SlowConnectionTest() {
    const KroNetSockaddr server = {.port = kroNetHtons(53), .address = net::Ipv4(127, 0, 0, 1)};
    EXPECT_EQ(kroNetConnect(first_.get(), &server, sizeof server), 0);
    pollfd queued = {listener_.get(), POLLIN, 0};
    poll(&queued, 1, -1);
    EXPECT_EQ(Start("a.lab", kAsync), 0u);
    AwaitConnecting();
  }

  static void Truncate(const ServedQuery& query) {
    query.Send(query.With({Address(9)}, kReply + kTruncated));
  }

  const ScriptedServer server_{1, &log_, Truncate, false};
  const base::Descriptor listener_ = ScriptedServer::Open(1, SOCK_STREAM);
  const net::Socket first_{kroNetSocket("first", KRO_NET_AF_INET, platform::kStream, 0)};
};

TEST_F(SlowConnectionTest, TheQueryLeavesAsSoonAsTheConnectionStands) {
  std::vector<base::Descriptor> connections;
  connections.emplace_back(accept(listener_.get(), nullptr, nullptr));
  const std::jthread serving(
      [&] { Answer(ScriptedServer::Accept(listener_.get(), &connections)); });
  EXPECT_EQ(NextEvent(), KRO_NET_EPOLLDESCID);
  EXPECT_EQ(address_, net::Ipv4(1, 2, 3, 4));
}

TEST_F(SlowConnectionTest, AConnectionThatNeverStandsIsGivenUp) {
  platform::PassTime(6s);
  EXPECT_TRUE(net::libnet_resolver_descriptor_cb({.ident = static_cast<uint64_t>(resolver_)}));
  EXPECT_EQ(NextEvent(), KRO_NET_EPOLLDESCID);
  EXPECT_EQ(address_, net::Ipv4(1, 2, 3, 9));
}

TEST_F(ResolverTest, TheNextLookupHearsNothingOfAnAbort) {
  ScriptedServer server(1, &log_, [](const ServedQuery&) {});
  ASSERT_EQ(Start("a.lab", kAsync), 0u);
  ASSERT_EQ(kroNetResolverAbort(resolver_, 0), 0);
  ASSERT_EQ(Start("b.lab", kAsync), 0u);
  EXPECT_EQ(NextEvent(0), 0u);
  EXPECT_EQ(kroNetResolverAbort(resolver_, 0), 0);
}

}  // namespace
