// Tests calls for which the process has no memory left.
#include "net/libnet/epoll.h"
#include "net/libnet/info/routes.h"
#include "net/libnet/net_error.h"
#include "net/libnet/pool.h"
#include "net/libnet/resolver/resolver.h"
#include "net/libnet/socket.h"
#include "net/libnet/started.h"
#include "support/failing_new.h"

namespace {

TEST(WithoutMemory, TheSocketLayerStartsLater) {
  const TestDevice device;
  EXPECT_EQ(WithEverMoreMemory(kroNetInit, net::kNoMemory), 0);
  EXPECT_EQ(kroNetPoolCreate("pool", 4096, 0), 3000);
}

using WithoutMemoryTest = StartedTest;

TEST_F(WithoutMemoryTest, EveryCallGivesACodeAndLeavesNothingBehind) {
  constexpr char kName[] = "a name that is not kept in place";
  const int32_t pool = kroNetPoolCreate("resolvers", 16384, 0);
  const int32_t set = kroNetEpollCreate("set", 0);
  const int32_t socket = kroNetSocket("", KRO_NET_AF_INET, platform::kDatagram, 0);
  const KroNetEpollEvent event = {.events = KRO_NET_EPOLLOUT};
  const std::function<int32_t()> kCalls[] = {
      [&] { return kroNetSocket(kName, KRO_NET_AF_INET, platform::kDatagram, 0); },
      [&] { return kroNetEpollCreate(kName, 0); },
      [&] { return kroNetEpollControl(set, KRO_NET_EPOLL_CTL_ADD, socket, &event); },
      [&] {
        KroNetEpollEvent ready;
        return kroNetEpollWait(set, &ready, 1, 0);
      },
      [&] { return kroNetResolverCreate("resolver", pool, 0); },
      [&] { return kroNetGetRouteInfo(KRO_NET_AF_INET, nullptr, 0, 0); },
  };
  for (const auto& call : kCalls) {
    EXPECT_GE(WithEverMoreMemory(call, net::kNoMemory), 0) << &call - kCalls;
  }
  EXPECT_EQ(kroNetGetSockInfo(-1, nullptr, 0, 0), 5);
}

}  // namespace
