#include "wake/device_discovery/device_discovery.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <poll.h>

#include "lab/network_lab.h"
#include "lab/online_service.h"
#include "net/libnet/library.h"
#include "platform/clock.h"
#include "support/bytes.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/running_manager.h"
#include "system/regmgr/regmgr.h"
#include "wake/device_discovery/responder.h"

namespace {

using namespace std::chrono_literals;

constexpr char kSearch[] = "SRCH * HTTP/1.1\n";
constexpr char kStatus[] =
    "HTTP/1.1 620 Server Standby\nhost-id:0211223344AB\nhost-type:KX9\nhost-name:Living room\n"
    "host-request-port:997\ndevice-discovery-protocol-version:00020020\n";
constexpr KroNetInAddr kCompanion = net::Ipv4(10, 7, 0, 1);
const sockaddr_in kConsole = {AF_INET, htons(987), {net::Ipv4(10, 7, 0, 50)}, {}};

std::string Wakeup(const std::string& client, const std::string& kind,
                   const std::string& credential, const std::string& end = "\n") {
  return "WAKEUP * HTTP/1.1" + end + "client-type:" + client + end + "auth-type:" + kind + end +
         "user-credential:" + credential + end;
}

class DeviceDiscoveryTest : public testing::Test {
 protected:
  DeviceDiscoveryTest() {
    lab::Run("ip link set eth0 address 02:11:22:33:44:ab");
    lab::PlugIn(device_.folder());
    EXPECT_EQ(kroNetInit(), 0);
    Configure();
    SpeakFrom(kCompanion);
  }

  // Lets the companion device send from this address, which must be one of the lab's outer network.
  void SpeakFrom(KroNetInAddr address) {
    lab::InWorld([&] { companion_ = base::Descriptor(socket(AF_INET, SOCK_DGRAM, 0)); });
    sockaddr_in own = {AF_INET, 0, {address}, {}};
    socklen_t size = sizeof own;
    EXPECT_EQ(bind(companion_.get(), reinterpret_cast<sockaddr*>(&own), size), 0);
    getsockname(companion_.get(), reinterpret_cast<sockaddr*>(&own), &size);
    sender_ = {.port = own.sin_port, .address = address};
  }

  void Configure(const SettingChanges& changes = {}) {
    MakeSampleDevice(device_, changes);
    kroRegMgrModuleStart();
  }

  // Gives the request to a Responder of the test's own, and returns the boot requests that it has
  // made.
  std::string Respond(const std::string& request) {
    const size_t before = device_.BootRequests().size();
    responder_.Respond(request, sender_);
    return device_.BootRequests().substr(before);
  }

  void Send(const std::string& datagram) {
    sendto(companion_.get(), datagram.data(), datagram.size(), 0,
           reinterpret_cast<const sockaddr*>(&kConsole), sizeof kConsole);
  }
  // Returns the console's answer, or an empty text if none comes in that time.
  std::string Answer(std::chrono::milliseconds patience = 30s) {
    pollfd ready = {companion_.get(), POLLIN, 0};
    if (poll(&ready, 1, static_cast<int>(patience.count())) != 1) return "";
    char text[4096];
    sockaddr_in from;
    socklen_t size = sizeof from;
    const ssize_t length =
        recvfrom(ready.fd, text, sizeof text, 0, reinterpret_cast<sockaddr*>(&from), &size);
    EXPECT_NE(from.sin_port, kConsole.sin_port);
    return {text, static_cast<size_t>(length)};
  }
  // Returns whether the console answers a search. It asks again and again, because datagrams are
  // lost before the port is bound, and when too many come at once.
  bool IsFound() {
    return Eventually([&] {
      Send(kSearch);
      return Answer(100ms) == kStatus;
    });
  }

  TestDevice device_{lab::OnlineDeviceConf()};
  base::Descriptor companion_;
  KroNetSockaddrIn sender_;
  device_discovery::Responder responder_;
};

TEST_F(DeviceDiscoveryTest, AnswersOnlySearchesAndOnlyOnceItKnowsItsName) {
  Configure({{"HostName", std::nullopt}});
  Respond(kSearch);
  Configure();
  EXPECT_EQ(Respond(Wakeup("i", "R", "12345678")), "2 01000010\n");
  EXPECT_EQ(Respond(Wakeup("i", "R", "12345678") + kSearch), "");
  EXPECT_EQ(Answer(), kStatus);
  EXPECT_EQ(Answer(20ms), "");
}

TEST_F(DeviceDiscoveryTest, WakesForANumberOfASlot) {
  Configure({{"CompanionCredential[0]", "0"},
             {"CompanionCredential[1]", std::nullopt},
             {"CompanionCredential[2]", "12345678"},
             {"CompanionUserId[2]", "0x10000001"},
             {"CompanionCredential[3]", "77"},
             {"CompanionUserId[1..15]", std::nullopt},
             {"CompanionCredential[15]", "-1"},
             {"CompanionUserId[15]", "0x10000002"}});
  const std::pair<std::string, std::string> cases[] = {
      {Wakeup("dr", "R", "12345678"), "1 01000010\n"},
      {Wakeup("vr", "R", "12345678"), "1 01000010\n"},
      {Wakeup("i", "R", " +12345678x"), "2 01000010\n"},
      {Wakeup("dr", "R", "12345678", "\r\n"), "1 01000010\n"},
      {"user-credential:12345678\nWAKEUP * HTTP/1.1\nauth-type:R", "2 01000010\n"},
      {Wakeup("a", "R", "-1"), "2 02000010\n"},
      {Wakeup("a", "R", "4294967295"), "2 02000010\n"},
      {Wakeup("i", "R", "12345679"), ""},
      {Wakeup("i", "R", "0"), ""},
      {Wakeup("i", "R", ""), ""},
      {Wakeup("i", "R", "abc"), ""},
      {Wakeup("i", "R", "4307312974"), ""},
      {Wakeup("i", "R", "\n12345678"), ""},
      {Wakeup("i", "R", "77"), ""},
      {Wakeup("i", "X", "12345678"), ""},
      {"WAKEUP * HTTP/1.1\nclient-type:i\nauth-type:R\n", ""},
      {Wakeup("i", "R", "12345678").substr(1), ""},
  };
  for (const auto& [request, boot] : cases) EXPECT_EQ(Respond(request), boot) << request;
}

TEST_F(DeviceDiscoveryTest, WakesOnlyAsFarAsTheSettingsAllow) {
  for (const char* name : {"NetworkInStandby", "AccessPointInStandby", "CompanionWakeup"}) {
    for (const auto& value : {std::optional<std::string>("0"), {}}) {
      Configure({{name, value}});
      EXPECT_EQ(Respond(Wakeup("vr", "R", "12345678")), "") << name;
      EXPECT_EQ(Respond(Wakeup("dr", "R", "12345678")).empty(), name[0] != 'C') << name;
    }
  }
}

TEST_F(DeviceDiscoveryTest, HearsOnlyDevicesOnItsOwnSubnets) {
  SpeakFrom(net::Ipv4(10, 8, 0, 1));
  EXPECT_EQ(Respond(Wakeup("i", "R", "12345678")), "");
  Respond(kSearch);
  EXPECT_EQ(Answer(50ms), "");
}

TEST_F(DeviceDiscoveryTest, WakesForAnAccountOnlyFromAPairedDevice) {
  MakeSignedInDevice(device_, {Anna(), Ben()});
  const RunningManager manager;

  lab::Run("ping -c 1 10.7.0.1");
  EXPECT_EQ(Respond(Wakeup("i", "C", "m-ben")), "2 02000010\n");
  for (const char* wrong : {"", "m-be", "m-ben\r", "Ben", "12345678"}) {
    EXPECT_EQ(Respond(Wakeup("i", "C", wrong)), "") << wrong;
  }
  lab::Run(
      "ip -n world link set srv0 address 02:00:00:00:00:03 && ip neighbour flush dev eth0 && "
      "ping -c 1 10.7.0.1");
  EXPECT_EQ(Respond(Wakeup("i", "C", "m-ben")), "");
}

TEST_F(DeviceDiscoveryTest, IsFreeForOthersWhileItLooksForADevice) {
  MakeSignedInDevice(device_, {Anna()});
  const RunningManager manager;
  sender_.address = net::Ipv4(10, 7, 0, 99);
  EXPECT_EQ(Respond(Wakeup("i", "C", "m-anna")), "");
  lab::Run("ip -n world address add 10.7.0.99/24 dev srv0");
  EXPECT_TRUE(Eventually([&] { return device_.BootRequests() == "2 01000010\n"; }));
}

TEST_F(DeviceDiscoveryTest, WaitsForItsPortAndOutlivesAnyDatagram) {
  base::Descriptor squatter(socket(AF_INET, SOCK_DGRAM, 0));
  ASSERT_EQ(bind(squatter.get(), reinterpret_cast<const sockaddr*>(&kConsole), sizeof kConsole), 0);
  EXPECT_EQ(CapturedErrors([] {
              kroDeviceDiscoveryInitialize();
              for (int i = 0; i < 3; ++i) {
                AwaitTimedWait(1ms, 1s);
                platform::PassTime(1s);
              }
              AwaitTimedWait(1ms, 1s);
            }),
            "[DeviceDiscovery] Cannot listen on port 987 (0x80410130)\n");
  squatter = {};
  platform::PassTime(1s);
  ASSERT_TRUE(IsFound());

  for (size_t size = 0; size < 6000; size += 6) {
    Send(RandomBytes(size));
    ASSERT_TRUE(size % 120 != 0 || IsFound());
  }
  ASSERT_TRUE(IsFound());
  while (!Answer(20ms).empty()) continue;
  Send(kSearch + std::string(5000, 'x'));
  EXPECT_EQ(Answer(), kStatus);
  EXPECT_EQ(device_.BootRequests(), "");
  Send(Wakeup("dr", "R", "12345678"));
  EXPECT_TRUE(Eventually([&] { return device_.BootRequests() == "1 01000010\n"; }));
}

}  // namespace
