// A resolver in the lab's network, whose servers are at 127.0.0.x.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "net/libnet/pool.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/libnet/resolver/resolver.h"
#include "net/libnet/socket.h"
#include "net/libnet/started.h"

class ResolverFixture : public StartedTest {
 protected:
  ResolverFixture() {
    const KroNetEpollEvent event = {.events = KRO_NET_EPOLLIN, .data = 7};
    EXPECT_EQ(kroNetEpollControl(set_.get(), KRO_NET_EPOLL_CTL_ADD, resolver_, &event), 0);
  }

  static void UseServers(uint8_t first, uint8_t second = 0) {
    const KroNetDnsInfo info = {
        {net::Ipv4(127, 0, 0, first), second == 0 ? 0 : net::Ipv4(127, 0, 0, second)}};
    EXPECT_EQ(kroNetSetDnsInfoToKernel(&info, 0), 0);
  }

  // Returns the events that the epoll set reports for the resolver, or 0 if there is none.
  uint32_t NextEvent(int32_t timeout = -1) {
    KroNetEpollEvent event;
    if (kroNetEpollWait(set_.get(), &event, 1, timeout) != 1) return 0;
    EXPECT_EQ(event.data, 7u);
    return event.events;
  }

  uint32_t LastResult() const {
    int32_t result = 1;
    EXPECT_EQ(kroNetResolverGetError(resolver_, &result), 0);
    return Code(result);
  }

  const int32_t pool_ = kroNetPoolCreate("resolvers", 16384, 0);
  const int32_t resolver_ = kroNetResolverCreate("resolver", pool_, 0);
  const net::Socket set_{kroNetEpollCreate("set", 0)};
};

// For tests that must pass for blocking and for asynchronous lookups. The parameter is the flag for
// the start.
class EitherWayFixture : public ResolverFixture, public testing::WithParamInterface<int32_t> {
 protected:
  // Looks a host up. Returns its address as a text, or the result code in hexadecimal.
  std::string Resolve(const std::string& host, int32_t retries = 0, int32_t flags = 0,
                      int32_t timeout = kLongTime) {
    KroNetInAddr address = 0;
    const int32_t started = kroNetResolverStartNtoa(resolver_, host.c_str(), &address, timeout,
                                                    retries, flags | GetParam());
    if (!Succeeds(started)) return ResultText();
    char text[KRO_NET_INET_ADDRSTRLEN];
    return kroNetInetNtop(KRO_NET_AF_INET, &address, text, sizeof text);
  }

  std::string NameOf(KroNetInAddr address, int32_t room = 256) {
    std::vector<char> host(room, '?');
    const int32_t started =
        kroNetResolverStartAton(resolver_, &address, host.data(), room, kLongTime, 0, GetParam());
    return Succeeds(started) ? host.data() : ResultText();
  }

  // A time-out that no attempt reaches, however slow the machine is.
  static constexpr int32_t kLongTime = 200'000'000;

 private:
  bool Succeeds(int32_t started) {
    if (GetParam() == KRO_NET_RESOLVER_ASYNC && started == 0) {
      EXPECT_NE(NextEvent() & KRO_NET_EPOLLDESCID, 0u);
    } else {
      EXPECT_EQ(LastResult(), Code(started));
    }
    EXPECT_EQ(NextEvent(0), 0u) << "an end is reported once";
    EXPECT_LE(kroNetGetSockInfo(-1, nullptr, 0, 0), 3) << "only the resolver and two sets are left";
    return LastResult() == 0;
  }

  std::string ResultText() const {
    char text[16];
    snprintf(text, sizeof text, "%x", LastResult());
    return text;
  }
};

#define IN_EITHER_WAY(Suite)                                                    \
  INSTANTIATE_TEST_SUITE_P(, Suite, testing::Values(0, KRO_NET_RESOLVER_ASYNC), \
                           [](const auto& way) { return way.param == 0 ? "Blocking" : "Epoll"; })
