// Packet sockets and captures. dnsmasq and tcpdump check whether the packets are right.
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "lab/network_lab.h"
#include "platform/net/event_set.h"
#include "platform/net/network_interface.h"
#include "platform/net/packet_capture.h"
#include "platform/net/packet_socket.h"
#include "platform/net/route.h"
#include "platform/net/socket.h"
#include "support/device.h"
#include "support/eventually.h"

namespace platform {
namespace {

using testing::HasSubstr;
using testing::Not;

class PacketTest : public testing::Test {
 protected:
  PacketTest() {
    EXPECT_EQ(SetInterfaceUp("eth0", true), 0);
    lab::AwaitLink("srv0");
  }

  // Returns whether the socket becomes readable within three seconds.
  static bool Await(int32_t socket) {
    const int32_t set = OpenEventSet("");
    EXPECT_EQ(AddToEventSet(set, socket, kReadable, 0), 0);
    Event event;
    const int32_t count = WaitForEvents(set, {&event, 1}, 3'000'000);
    EXPECT_EQ(CloseSocket(set), 0);
    return count == 1;
  }

  TestDevice device_{lab::OwnNetwork()};
  const int32_t eth0_ = GetInterfaceIndex("eth0");
};

// Returns what tcpdump reads in a file.
std::string Decode(const std::string& path, const std::string& filter) {
  return lab::Run(lab::kTcpdump + (" -nvvr " + path) + " '" + filter + "'");
}

// Makes a DISCOVER without the broadcast flag. The server then sends its offer to an address that
// nobody has yet.
std::vector<uint8_t> Discover() {
  std::vector<uint8_t> message(300);
  const uint8_t head[] = {1, 1, 6, 0, 0x12, 0x34, 0x56, 0x78};
  const uint8_t hardware_address[] = {2, 0, 0, 0, 0, 1};
  const uint8_t options[] = {0x63, 0x82, 0x53, 0x63, 53, 1, 1, 255};
  std::ranges::copy(head, message.begin());
  std::ranges::copy(hardware_address, message.begin() + 28);
  std::ranges::copy(options, message.begin() + 236);
  return message;
}

TEST_F(PacketTest, ADhcpClientNeedsNoAddress) {
  // The host has a DHCP client of its own, for another interface.
  const int32_t other = OpenSocket("", kInternet, kDatagram, 0);
  const int32_t on = 1;
  EXPECT_EQ(SetSocketOption(other, kSocketLevel, kReuseAddress, &on, sizeof on), 0);
  EXPECT_EQ(Bind(other, {.port = htons(68)}), 0);

  const int32_t socket = OpenDhcpClientSocket("client");
  ASSERT_GE(socket, 0);
  uint8_t buffer[2048];
  int32_t interface_index = 0;
  EXPECT_EQ(ReceivePacket(socket, buffer, &interface_index), -kWouldBlock);
  ASSERT_EQ(SendDhcp(socket, eth0_, INADDR_BROADCAST, Discover()), 300);
  ASSERT_TRUE(Await(socket));
  const int32_t size = ReceivePacket(socket, buffer, &interface_index);
  ASSERT_GE(size, 244);
  EXPECT_EQ(interface_index, eth0_);
  EXPECT_EQ(buffer[0], 2) << "a reply";
  const uint8_t offered[] = {10, 7, 0, 50};
  EXPECT_EQ(memcmp(&buffer[16], offered, sizeof offered), 0);
  EXPECT_EQ(ReceivePacket(socket, {buffer, 10}, &interface_index), -kWouldBlock);

  // As soon as the interface has an address, the client can write to the server directly.
  ASSERT_EQ(AddInterfaceAddress(
                "eth0", {.address = inet_addr("10.7.0.50"), .netmask = inet_addr("255.255.255.0")}),
            0);
  EXPECT_EQ(SendDhcp(socket, eth0_, inet_addr("10.7.0.1"), Discover()), 300);
  EXPECT_TRUE(Await(socket));

  const SocketAddress others_address = {.port = htons(68), .address = htonl(INADDR_LOOPBACK)};
  EXPECT_EQ(Send(other, buffer, 0, &others_address), 2048);
  EXPECT_TRUE(Await(other)) << "the host's client still gets its answers";
  EXPECT_EQ(CloseSocket(socket), 0);
  EXPECT_EQ(CloseSocket(other), 0);
}

TEST_F(PacketTest, AnotherProgramCanReadWhatIsSent) {
  const int32_t capture = OpenCapture("", "eth0", 65536);
  const std::string path = device_.folder() / "capture.pcap";
  std::ofstream file(path);
  const int32_t dhcp = OpenDhcpClientSocket("");
  const int32_t arp = OpenArpSocket("");
  EXPECT_EQ(SendArpRequest(arp, eth0_, 0, inet_addr("10.7.0.1")), 0);
  EXPECT_EQ(SendDhcp(dhcp, eth0_, INADDR_BROADCAST, Discover()), 300);
  std::vector<uint8_t> buffer(65536);
  for (int i = 0; i < 2; ++i) {
    bool lost;
    file.write(reinterpret_cast<const char*>(buffer.data()),
               ReadCapture(capture, buffer, true, &lost));
  }
  file.close();
  const std::string seen = Decode(path, "");
  EXPECT_THAT(seen, HasSubstr("Request who-has 10.7.0.1 tell 0.0.0.0"));
  EXPECT_THAT(seen, HasSubstr("0.0.0.0.68 > 255.255.255.255.67: [udp sum ok]"));
  EXPECT_THAT(seen, Not(HasSubstr("bad cksum")));
  EXPECT_THAT(seen, HasSubstr("Client-Ethernet-Address 02:00:00:00:00:01"));
}

TEST_F(PacketTest, ArpRequestsAreAnswered) {
  const int32_t socket = OpenArpSocket("arp");
  ASSERT_GE(socket, 0);
  EXPECT_EQ(SendArpRequest(socket, 12345, 0, 0), -kNotConfigured);
  ASSERT_EQ(SendArpRequest(socket, eth0_, 0, inet_addr("10.7.0.1")), 0);
  ASSERT_TRUE(Await(socket));
  uint8_t packet[28];
  int32_t interface_index = 0;
  ASSERT_EQ(ReceivePacket(socket, packet, &interface_index), 28);
  EXPECT_EQ(interface_index, eth0_);
  const uint8_t reply_from[] = {10, 7, 0, 1};
  EXPECT_EQ(packet[7], 2) << "a reply";
  EXPECT_EQ(memcmp(&packet[14], reply_from, sizeof reply_from), 0);
}

TEST_F(PacketTest, ACaptureIsAFileThatOthersRead) {
  ASSERT_EQ(AddInterfaceAddress(
                "eth0", {.address = inet_addr("10.7.0.50"), .netmask = inet_addr("255.255.255.0")}),
            0);
  const int32_t capture = OpenCapture("capture", "eth0", 65536);
  ASSERT_GE(capture, 0);
  const std::string path = device_.folder() / "capture.pcap";
  std::ofstream file(path);
  std::vector<uint8_t> buffer(300);
  bool lost = true;
  const auto read = [&](bool wait) {
    const int32_t size = ReadCapture(capture, buffer, wait, &lost);
    EXPECT_GE(size, 0);
    EXPECT_FALSE(lost);
    file.write(reinterpret_cast<const char*>(buffer.data()), size);
    return size;
  };
  EXPECT_EQ(ReadCapture(capture, {buffer.data(), 23}, false, &lost), -kInvalid);
  EXPECT_EQ(read(true), 24);
  lab::Run("ping -c 3 -i 0.01 10.7.0.1");
  EXPECT_GT(read(true), 0);
  while (read(false) > 0) {
  }
  file.close();
  const std::string packets = Decode(path, "icmp[0] == 0");
  size_t replies = 0;
  for (size_t at = 0; (at = packets.find("echo reply", at)) != packets.npos; ++at) ++replies;
  EXPECT_EQ(replies, 3u) << packets;
  EXPECT_THAT(packets, HasSubstr("10.7.0.1 > 10.7.0.50: ICMP echo reply"));

  EXPECT_EQ(AbortCapture(capture), 0);
  EXPECT_EQ(ReadCapture(capture, buffer, true, &lost), -kAborted);
  EXPECT_EQ(ReadCapture(capture, buffer, false, &lost), 0);
  std::thread reader([&] { EXPECT_EQ(ReadCapture(capture, buffer, true, &lost), -kAborted); });
  EXPECT_TRUE(AwaitSocketWait(capture));
  EXPECT_EQ(AbortCapture(capture), 0);
  reader.join();

  lab::Run("ping -c 1000 -f -s 1400 10.7.0.1");
  ReadCapture(capture, buffer, false, &lost);
  EXPECT_TRUE(lost);
}

// A DHCP server sends its answers in this way, since its clients have no address yet.
TEST_F(PacketTest, DatagramsLeaveOnTheInterfaceOfTheSocket) {
  const uint32_t netmask = inet_addr("255.255.255.0");
  ASSERT_EQ(AddInterfaceAddress("eth0", {.address = inet_addr("10.7.0.50"), .netmask = netmask}),
            0);
  ASSERT_EQ(SetInterfaceUp("wlan1", true), 0);
  ASSERT_EQ(
      AddInterfaceAddress("wlan1", {.address = inet_addr("192.168.52.1"), .netmask = netmask}), 0);
  const uint8_t client[6] = {2, 0, 0, 0, 0, 9};
  ASSERT_EQ(AddNeighbor(inet_addr("192.168.52.2"), client), 0);

  const int32_t capture = OpenCapture("", "wlan1", 65536);
  const int32_t other = OpenSocket("", kInternet, kDatagram, 0);
  const int32_t socket = OpenSocket("", kInternet, kDatagram, 0);
  const int32_t on = 1;
  for (const int32_t each : {other, socket}) {
    ASSERT_EQ(SetSocketOption(each, kSocketLevel, kReuseAddress, &on, sizeof on), 0);
  }
  ASSERT_EQ(Bind(other, {.port = htons(67)}), 0);
  const int32_t wlan1 = GetInterfaceIndex("wlan1");
  ASSERT_EQ(SetSocketOption(socket, kSocketLevel, kBroadcast, &on, sizeof on), 0);
  ASSERT_EQ(SetSocketOption(socket, kInternetLevel, kOutgoingInterface, &wlan1, sizeof wlan1), 0);
  ASSERT_EQ(Bind(socket, {.port = htons(67)}), 0);
  std::vector<uint8_t> buffer(2048);
  bool lost;
  ASSERT_EQ(ReadCapture(capture, buffer, true, &lost), 24);
  const struct {
    uint32_t to;
    std::vector<uint8_t> hardware_address;
  } kCases[] = {{INADDR_BROADCAST, std::vector<uint8_t>(6, 0xff)},
                {inet_addr("192.168.52.2"), {client, client + 6}}};
  for (const auto& [to, hardware_address] : kCases) {
    const SocketAddress address = {.port = htons(68), .address = to};
    ASSERT_EQ(Send(socket, client, 0, &address), 6);
    ASSERT_GT(ReadCapture(capture, buffer, true, &lost), 0);
    constexpr size_t kEthernet = 16;
    constexpr size_t kSource = kEthernet + 14 + 12;
    EXPECT_TRUE(std::ranges::equal(std::span(buffer).subspan(kEthernet, 6), hardware_address));
    const uint8_t source[] = {192, 168, 52, 1};
    EXPECT_EQ(memcmp(&buffer[kSource], source, sizeof source), 0);
  }

  const SocketAddress others_address = {.port = htons(67), .address = htonl(INADDR_LOOPBACK)};
  EXPECT_EQ(Send(other, client, 0, &others_address), 6);
  EXPECT_TRUE(Await(other)) << "a server of the host still gets what is sent to it";
}

TEST_F(PacketTest, AMissingInterfaceHasNoPackets) {
  const int32_t capture = OpenCapture("capture", "eth1", 65536);
  ASSERT_GE(capture, 0);
  uint8_t buffer[100];
  bool lost;
  EXPECT_EQ(ReadCapture(capture, buffer, false, &lost), 24);
  EXPECT_EQ(ReadCapture(capture, buffer, false, &lost), 0);
}

}  // namespace
}  // namespace platform
