#include "platform/net/interface_events.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <chrono>
#include <cstring>
#include <fstream>
#include <utility>
#include <vector>

#include "lab/network_lab.h"
#include "platform/net/device_control.h"
#include "platform/net/network_control.h"
#include "platform/net/network_interface.h"
#include "support/descriptor_shortage.h"
#include "support/device.h"
#include "support/eventually.h"
#include "support/failing_new.h"
#include "support/system_calls.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

class InterfaceEventsTest : public testing::Test {
 protected:
  static bool IsReadable(const InterfaceEvents& events, int milliseconds = 0) {
    pollfd ready = {events.descriptor(), POLLIN, 0};
    return poll(&ready, 1, milliseconds) == 1;
  }
  // Waits for events, since the host may take some time, and returns them. Returns 0 if none come.
  static uint64_t Next(InterfaceEvents* events, int milliseconds = 3000) {
    int32_t error;
    return IsReadable(*events, milliseconds) ? events->Take(&error) : 0;
  }

  // Joins the network "Home".
  static int32_t Join(const char* key) {
    std::vector<uint8_t> buffer(2240);
    const uint32_t name_size = 4;
    const uint32_t wpa = 2;
    memcpy(&buffer[12], &name_size, sizeof name_size);
    memcpy(&buffer[16], "Home", name_size);
    memcpy(&buffer[52], &wpa, sizeof wpa);
    memcpy(&buffer[116], key, strlen(key));
    buffer[179] = 1;
    const int32_t result = ControlDevice("wlan0", kWifiJoin, buffer);
    return result;
  }

  TestDevice device_{lab::OwnNetwork()};
  InterfaceEvents eth0_;
  InterfaceEvents wlan0_;
  InterfaceEvents wlan1_;
  InterfaceEvents all_;
};

TEST_F(InterfaceEventsTest, TellOfUpAndDownEachTime) {
  EXPECT_FALSE(eth0_.watching());
  ASSERT_EQ(eth0_.Watch(GetInterfaceIndex("eth0")), 0);
  ASSERT_EQ(wlan0_.Watch(GetInterfaceIndex("wlan0")), 0);
  int32_t error;
  EXPECT_EQ(eth0_.Take(&error), 0u);

  ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
  EXPECT_TRUE(IsReadable(eth0_)) << "by the time the call returns";
  EXPECT_EQ(Next(&eth0_), kInterfaceUp | kEthernetLinkEvent);
  EXPECT_FALSE(IsReadable(eth0_));
  ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
  EXPECT_EQ(Next(&eth0_), kInterfaceUp);
  ASSERT_EQ(SetInterfaceMtu("eth0", 1400), 0);
  EXPECT_EQ(Next(&eth0_, 100), 0u) << "that is no event";
  ASSERT_EQ(SetInterfaceUp("eth0", false), 0);
  EXPECT_EQ(Next(&eth0_), kInterfaceDown | kEthernetLinkEvent);
  EXPECT_EQ(wlan0_.Take(&error), 0u);
}

TEST_F(InterfaceEventsTest, StayPendingWhenPutBack) {
  const int32_t index = GetInterfaceIndex("eth0");
  ASSERT_EQ(eth0_.Watch(index), 0);
  PostInterfaceEvents(index, kInterfaceUp | kInterfaceError, -5);
  int32_t error = 0;
  ASSERT_EQ(eth0_.Take(&error), kInterfaceUp | kInterfaceError);
  EXPECT_EQ(error, -5);
  PostInterfaceEvents(index, kEthernetLinkEvent);
  eth0_.PutBack(kInterfaceUp);
  EXPECT_EQ(Next(&eth0_), kInterfaceUp | kEthernetLinkEvent);
  eth0_.PutBack(0);
  EXPECT_FALSE(IsReadable(eth0_));
}

TEST_F(InterfaceEventsTest, ComeAsSoonAsThereIsMemoryToWatchFor) {
  const int32_t index = GetInterfaceIndex("eth0");
  ASSERT_EQ(WithEverMoreMemory([&] { return eth0_.Watch(index); }, -kNoMemory), 0);
  PostInterfaceEvents(index, kInterfaceUp);
  EXPECT_EQ(Next(&eth0_), kInterfaceUp);
}

TEST_F(InterfaceEventsTest, TellOfTheCable) {
  const int32_t index = GetInterfaceIndex("eth0");
  ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
  ASSERT_EQ(eth0_.Watch(index), 0);
  EXPECT_EQ(Next(&eth0_, 100), 0u) << "the link was there before";
  for (const char* state : {"down", "up"}) {
    lab::Run(std::string("ip -n world link set srv0 ") + state);
    EXPECT_EQ(Next(&eth0_), kEthernetLinkEvent);
    EXPECT_EQ(Next(&eth0_, 100), 0u) << "once for each change";
  }

  uint8_t unused[4];
  EXPECT_EQ(NetworkControl(index, kPlugEvent, unused), 0);
  EXPECT_EQ(Next(&eth0_), kEthernetLinkEvent);
  EXPECT_EQ(NetworkControl(GetInterfaceIndex("wlan0"), kPlugEvent, unused), -kInvalid);
}

TEST_F(InterfaceEventsTest, TellOfAChangeThatCouldNotBeReadAtFirst) {
  ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
  ASSERT_EQ(eth0_.Watch(GetInterfaceIndex("eth0")), 0);
  lab::Run(
      "(until [ -e /run/go ]; do sleep 0.01; done; ip link set eth0 down; touch /run/done) "
      ">/dev/null &");
  std::ofstream("/run/go");
  {
    const DescriptorShortage shortage;
    EXPECT_TRUE(Eventually([] { return access("/run/done", F_OK) == 0; }));
    EXPECT_TRUE(AwaitTimedWait(0ms, 100ms)) << "the pause before the next attempt";
    EXPECT_FALSE(IsReadable(eth0_));
  }
  EXPECT_EQ(Next(&eth0_), kEthernetLinkEvent);
}

TEST_F(InterfaceEventsTest, TellOfInterfacesThatComeAndGo) {
  ASSERT_EQ(all_.Watch(kAllInterfaces), 0);
  lab::Run("ip link add eth1 type veth peer name srv1");
  EXPECT_EQ(Next(&all_), kInterfaceAppeared);
  lab::Run("ip link set eth1 name eth2");
  EXPECT_EQ(Next(&all_), kInterfaceAppeared) << "under another name";
  lab::Run("ip link delete eth2");
  EXPECT_EQ(Next(&all_), kInterfaceGone);
  all_.Stop();
  EXPECT_FALSE(all_.watching());
}

TEST_F(InterfaceEventsTest, TellOfLostWifiLinks) {
  std::ofstream(device_.folder() / "access_points")
      << "02:00:5e:00:00:01 1 -48 wpa2 \"a secret\" Home\n";
  for (const char* name : {"wlan0", "wlan1"}) ASSERT_EQ(SetInterfaceUp(name, true), 0);
  ASSERT_EQ(wlan0_.Watch(GetInterfaceIndex("wlan0")), 0);
  ASSERT_EQ(wlan1_.Watch(GetInterfaceIndex("wlan1")), 0);
  std::vector<uint8_t> settings(276);
  ASSERT_EQ(ControlDevice("wlan1", kWifiStartAccessPoint, settings), 0);
  ASSERT_EQ(Join("a secret"), 0);

  lab::Run("ip -n world link set ap0 down; ip -n world link set sta0 down");
  EXPECT_EQ(Next(&wlan0_), kStationLinkLost);
  EXPECT_EQ(Next(&wlan1_), kAccessPointFailed);

  bool is_back = false;
  const auto bring_back = [&](const SystemCall&) {
    if (!std::exchange(is_back, true)) lab::Run("ip -n world link set ap0 up");
    return 0;
  };
  InterceptCalls({SYS_clock_nanosleep}, bring_back, [] { EXPECT_EQ(Join("a secret"), 0); });
  EXPECT_TRUE(is_back) << "a join looks for the network, pauses and looks again";
  EXPECT_EQ(Next(&wlan0_, 100), 0u);

  ASSERT_EQ(ControlDevice("wlan0", kWifiLeave, {}), 0);
  lab::Run("ip -n world link set ap0 down");
  EXPECT_EQ(Next(&wlan0_, 300), 0u) << "nobody has a link to lose";
}

}  // namespace
}  // namespace platform
