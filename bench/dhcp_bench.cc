// The time from link up to address, compared with udhcpc and the same server, the lab's router.
// Both wait half a second to find out whether another host has the address already. The rest is
// their own time, which for udhcpc includes the start of its process and of its script.
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <semaphore>

#include "lab/network_lab.h"
#include "net/dhcp/dhcp_client.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/library.h"
#include "peer_ratio.h"
#include "support/device.h"

namespace {

double SecondsFor(auto connect) {
  lab::Run("ip link set eth0 up");
  lab::AwaitLink("srv0");
  const auto start = std::chrono::steady_clock::now();
  connect();
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  EXPECT_NE(lab::Run("ip address show eth0").find("10.7.0.50/24"), std::string::npos);
  return time.count();
}

std::binary_semaphore address_set(0);

void Connect() {
  const auto callback = [](void*, int32_t event, int32_t) {
    if (event == KRO_NET_DHCP_EVENT_ADDRESS_SET) address_set.release();
  };
  const KroNetDhcpParam parameters = {{}, "", "", 0, KRO_NET_DHCP_FLAG_NO_RELEASE};
  ASSERT_EQ(kroNetDhcpStart(KRO_NET_IF_ETH0, callback, nullptr, 0, 0, &parameters), 0);
  address_set.acquire();
}

// This is a test only because the lab's `main` runs tests inside the lab's network.
TEST(DhcpBench, LinkUpToAddress) {
  const TestDevice device(lab::OwnNetwork());
  ASSERT_EQ(kroNetInit(), 0);
  const std::filesystem::path script = device.folder() / "script";
  std::ofstream(script) << R"(#!/bin/sh
    [ $1 != bound ] || { ip address add $ip/$mask dev eth0; ip route add default via $router; })";
  std::filesystem::permissions(script, std::filesystem::perms::owner_all);

  ComparePairs(
      "link up to address", "udhcpc",
      [] {
        const double seconds = SecondsFor(Connect);
        kroNetDhcpStop(KRO_NET_IF_ETH0);
        lab::Run("ip link set eth0 down");
        return seconds;
      },
      [&] {
        const double seconds =
            SecondsFor([&] { lab::Run("udhcpc -f -q -n -a500 -i eth0 -s " + script.string()); });
        lab::Run("ip address flush dev eth0 && ip link set eth0 down");
        return seconds;
      });
}

}  // namespace
