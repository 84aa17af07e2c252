#include "net/pppoe/pppoe.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <cstring>
#include <thread>
#include <vector>

#include "base/mutex.h"
#include "lab/network_lab.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/libnet/started.h"
#include "support/scripted_pppd.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

using Event = std::pair<int32_t, uint32_t>;  // with its code
using Servers = std::pair<KroNetInAddr, KroNetInAddr>;

class PppoeClientTest : public StartedTest {
 protected:
  PppoeClientTest() : StartedTest(lab::OwnNetwork()) {}
  ~PppoeClientTest() override { kroNetPppoeStop(0); }

  uint32_t Start(int32_t ether = KRO_NET_IF_ETH0, int32_t pppoe = KRO_NET_IF_PPPOE0) {
    return Code(kroNetPppoeStart(ether, pppoe, OnEvent, this, 4096, 20, &parameter_));
  }

  // Waits until there are `count` events since the last call, and returns them.
  std::vector<Event> Events(size_t count) {
    base::Lock hold(lock_);
    changed_.wait_for(lock_, 60s, [&]() REQUIRES(lock_) { return events_.size() >= count; });
    return std::exchange(events_, {});
  }

  static Servers DnsServers() {
    KroNetDnsInfo info = {};
    kroNetGetDnsInfo(&info, 0);
    return {info.servers[0], info.servers[1]};
  }

  static void ExpectNothingLeft() {
    EXPECT_EQ(lab::Run("ip route"), "");
    EXPECT_EQ(DnsServers(), Servers());
  }

  KroNetPppoeParam parameter_ = {{1, 2}, "a user", "a secret", 0, 0};
  ScriptedPppd pppd_{device_.folder()};

 private:
  static void OnEvent(void* argument, int32_t event, int32_t code) {
    auto* const test = static_cast<PppoeClientTest*>(argument);
    base::Lock hold(test->lock_);
    test->events_.emplace_back(event, Code(code));
    test->changed_.notify_all();
  }

  base::Mutex lock_;
  std::condition_variable_any changed_;
  std::vector<Event> events_ GUARDED_BY(lock_);
};

TEST_F(PppoeClientTest, ConnectsAndStops) {
  pppd_.Write("connect; stay");
  parameter_.mtu = 1491;
  std::thread([this] { EXPECT_EQ(Start(), 0u); }).join();  // the connection outlives its caller
  ASSERT_THAT(Events(1), ElementsAre(Event(1, 0)));
  EXPECT_EQ(Start(), 0x80411401);

  const std::string routes = lab::Run("ip route");
  EXPECT_THAT(routes, HasSubstr("default via 10.9.0.1 dev pppoe0"));
  EXPECT_THAT(routes, HasSubstr("224.0.0.0/4 dev pppoe0"));
  EXPECT_EQ(DnsServers(), Servers(net::Ipv4(10, 9, 0, 3), net::Ipv4(10, 9, 0, 4)));
  EXPECT_EQ(pppd_.Read("password"), "a secret");
  for (const char* part : {"\neth0\n", "\nuser\na user\n", "\nmtu\n1491\n"}) {
    EXPECT_THAT(pppd_.Read("arguments"), HasSubstr(part));
  }

  EXPECT_EQ(kroNetPppoeStop(0), 0);
  EXPECT_THAT(Events(0), ElementsAre(Event(2, 0)));
  EXPECT_EQ(pppd_.Read("ended"), "\n");
  ExpectNothingLeft();
  EXPECT_EQ(Code(kroNetPppoeStop(0)), 0x80411406);
}

TEST_F(PppoeClientTest, TheAccessPointMayHaveTheMulticastRoute) {
  lab::Run("ip link set wlan1 up; ip route add 224.0.0.0/4 dev wlan1");
  pppd_.Write("connect; stay");
  ASSERT_EQ(Start(), 0u);
  EXPECT_THAT(Events(1), ElementsAre(Event(1, 0)));
  EXPECT_EQ(kroNetPppoeStop(0), 0);
  EXPECT_THAT(lab::Run("ip route"), HasSubstr("224.0.0.0/4 dev wlan1"));
}

TEST_F(PppoeClientTest, OwnDnsServersAndSettingsAtTheirLimits) {
  pppd_.Write("connect; stay");
  parameter_.options = KRO_NET_PPPOE_OPTION_MANUAL_DNS;
  parameter_.mtu = 1492;
  memset(parameter_.userName, 'u', sizeof parameter_.userName);
  memset(parameter_.password, 'p', sizeof parameter_.password);
  ASSERT_EQ(Start(), 0u);
  ASSERT_THAT(Events(1), ElementsAre(Event(1, 0)));
  EXPECT_EQ(DnsServers(), Servers(1, 2));
  const std::string arguments = pppd_.Read("arguments");
  EXPECT_THAT(arguments, Not(HasSubstr("usepeerdns")));
  EXPECT_THAT(arguments, Not(HasSubstr("mtu")));
  EXPECT_THAT(arguments, HasSubstr("\n" + std::string(127, 'u') + "\n"));
  EXPECT_EQ(pppd_.Read("password"), std::string(127, 'p'));
}

TEST_F(PppoeClientTest, ThePeerEndsTheLink) {
  pppd_.Write("connect; await hang_up; exit 16");
  ASSERT_EQ(Start(), 0u);
  ASSERT_THAT(Events(1), ElementsAre(Event(1, 0)));
  pppd_.Tell("hang_up");
  EXPECT_THAT(Events(2), ElementsAre(Event(3, 0x80411413), Event(2, 0x80411413)));
  ExpectNothingLeft();

  pppd_.Write("connect; stay");
  EXPECT_EQ(Start(), 0x80411401);
  EXPECT_EQ(kroNetPppoeStop(0), 0);
  ASSERT_EQ(Start(), 0u);
  EXPECT_THAT(Events(1), ElementsAre(Event(1, 0)));
}

TEST_F(PppoeClientTest, EveryEndThatNobodyAskedForIsAnError) {
  const std::pair<const char*, uint32_t> kCases[] = {
      {"echo 'Timeout waiting for PADO packets'; exit 1", 0x8041140a},
      {"echo 'Timeout waiting for PADS packets'; exit 1", 0x8041140b},
      {"echo 'PADS: Service-Name-Error: who?'; exit 1", 0x8041140f},
      {"echo 'PADO: System-Error: full'; exit 1", 0x80411410},
      {"echo 'PADS: Generic-Error: no'; exit 1", 0x80411411},
      {"session; exit 19", 0x80411412},
      {"session; exit 10", 0x80411414},
      // These end without a known reason.
      {"echo 'PADO: something new'; exit 1", 0x80411407},
      {"session; exit 0", 0x80411407},
      {"session; kill -KILL $$", 0x80411407},
      // There are addresses, but no interface.
      {"echo 'local  IP address 10.9.0.2'; echo 'remote IP address 10.9.0.1'; stay", 0x80411309},
  };
  for (const auto& [script, code] : kCases) {
    pppd_.Write(script);
    ASSERT_EQ(Start(), 0u);
    EXPECT_THAT(Events(2), ElementsAre(Event(3, code), Event(2, code))) << script;
    EXPECT_EQ(kroNetPppoeStop(0), 0);
  }
}

TEST_F(PppoeClientTest, AFailedStartLeavesRoomForTheNext) {
  pppd_.Write("session; stay");
  EXPECT_EQ(Start(KRO_NET_IF_ETH1), 0x80411416);
  EXPECT_EQ(Start(-1), 0x80411416);
  EXPECT_EQ(Start(KRO_NET_IF_ETH0, KRO_NET_IF_WLAN0), 0x80411403);
  const std::string path = getenv("PATH");
  setenv("PATH", "/nowhere", 1);
  EXPECT_EQ(Start(), 0x80411403);
  setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(Code(kroNetPppoeStop(0)), 0x80411406);

  // This peer never assigns an address.
  ASSERT_EQ(Start(), 0u);
  EXPECT_EQ(kroNetPppoeStop(0), 0);
  EXPECT_THAT(Events(0), ElementsAre(Event(2, 0)));
}

}  // namespace
