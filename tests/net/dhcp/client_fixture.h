// The DHCP client on "eth0" of the lab, and a log of the events that its callback gets.
#pragma once

#include <gmock/gmock.h>

#include <cstdio>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "net/dhcp/dhcp_client.h"
#include "net/dhcp/wire.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/resolver/dns_servers.h"

class EventLog {
 public:
  static void Note(void* log, int32_t event, int32_t code) {
    auto& self = *static_cast<EventLog*>(log);
    char text[32];
    snprintf(text, sizeof text, code == 0 ? "%d" : "%d:%x", event, code);
    const std::lock_guard hold(self.lock_);
    self.text_ += self.text_.empty() ? "" : " ";
    self.text_ += text;
  }

  // Returns the events since the last call, with their codes: "7 0 5:80411504".
  std::string Take() {
    const std::lock_guard hold(lock_);
    return std::exchange(text_, {});
  }

  // Waits until the events begin with `expected`, and takes that many.
  testing::AssertionResult Await(const std::string& expected) {
    const auto enough = [&] {
      const std::lock_guard hold(lock_);
      return text_.size() >= expected.size();
    };
    Eventually(enough);
    const std::lock_guard hold(lock_);
    if (!text_.starts_with(expected)) return testing::AssertionFailure() << "events: " << text_;
    text_.erase(0, expected.size() + 1);
    return testing::AssertionSuccess();
  }

 private:
  std::mutex lock_;
  std::string text_;
};

class ClientTest : public LabTest {
 protected:
  ~ClientTest() override {
    kroNetDhcpStop(KRO_NET_IF_ETH0);
    kroNetDhcpStop(KRO_NET_IF_WLAN0);
  }

  int32_t Start(int32_t interface = KRO_NET_IF_ETH0) {
    return kroNetDhcpStart(interface, EventLog::Note, &events_, 4096, 20, &parameters_);
  }

  static KroNetDhcpInfo Info() {
    KroNetDhcpInfo info = {};
    EXPECT_EQ(kroNetDhcpGetInfo(KRO_NET_IF_ETH0, &info), 0);
    return info;
  }

  static KroNetDhcpAutoipInfo AutoipInfo() {
    KroNetDhcpAutoipInfo info = {};
    EXPECT_EQ(kroNetDhcpGetAutoipInfo(KRO_NET_IF_ETH0, &info), 0);
    return info;
  }

  static std::string Routes() { return lab::Run("ip route"); }

  static std::string DnsServers() {
    KroNetDnsInfo info = {};
    kroNetGetDnsInfo(&info, 0);
    return Dotted(&info.servers[0]) + " " + Dotted(&info.servers[1]);
  }

  // Puts a switch between the console and the router, and connects another host to it.
  static void AddHost(const std::string& address) {
    lab::Run(R"(set -e
      ip netns add host
      ip -n world link add switch type bridge
      ip -n world link add port type veth peer name eth0 netns host
      ip -n world address flush dev srv0
      ip -n world address add 10.7.0.1/24 dev switch
      for i in srv0 port; do ip -n world link set $i master switch up; done
      ip -n world link set switch up
      ip -n host link set eth0 up
      ip -n host address add )" +
             address + R"( dev eth0
      # Linux would not answer a probe that comes in the name of its own address.
      nsenter --net=/run/netns/host sh -c 'echo 1 >/proc/sys/net/ipv4/conf/eth0/accept_local')");
    lab::Await(
        "[ $(bridge -n world link | grep -c forwarding) = 2 ] && "
        "ip -n host link show eth0 | grep -q 'state UP'");
    lab::AwaitLink("switch");
  }

  Wire wire_{Wire::kClient, "eth0", "srv0"};
  KroNetDhcpParam parameters_ = {{}, "", "", 0, KRO_NET_DHCP_FLAG_NO_RELEASE};
  EventLog events_;
};
