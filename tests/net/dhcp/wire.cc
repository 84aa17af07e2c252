#include "net/dhcp/wire.h"

#include <arpa/inet.h>
#include <linux/if_packet.h>
#include <net/ethernet.h>
#include <net/if.h>
#include <signal.h>
#include <sys/wait.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>
#include <thread>

#include "base/byte_reader.h"
#include "net/libnet/clock.h"
#include "net/libnet/library.h"
#include "net/libnet/socket.h"
#include "net/libnet/sync.h"
#include "platform/clock.h"

using namespace std::chrono_literals;
using std::chrono::microseconds;
using std::chrono::milliseconds;

namespace {

// Too short for a message, but it wakes the thread, which then looks at its timers.
const Bytes kNudge = {'w', 'a', 'k', 'e', '!'};

microseconds Now() { return microseconds(net::MonotonicTime()); }

sockaddr_ll LinkAddress(uint16_t protocol, int index) {
  return {AF_PACKET, htons(protocol), index, 0, 0, ETH_ALEN, {255, 255, 255, 255, 255, 255}};
}

template <typename Address>
void SendTo(const base::Descriptor& socket, const Bytes& bytes, const Address& to) {
  ASSERT_EQ(sendto(socket.get(), bytes.data(), bytes.size(), 0,
                   reinterpret_cast<const sockaddr*>(&to), sizeof to),
            std::ssize(bytes));
}

bool HasUnreadPackets(std::string_view name) {
  std::array<KroNetSockInfo, 32> sockets;
  const int32_t count = kroNetGetSockInfo(-1, sockets.data(), sockets.size(), 0);
  return std::any_of(sockets.begin(), sockets.begin() + count, [=](const KroNetSockInfo& socket) {
    return socket.name == name && socket.receive_queue > 0;
  });
}

// Ignores everything except DHCP and the ARP packets of the code under test. ARP packets of the
// kernel are recognised by their sender, which is a leased address.
Packet Decode(std::span<const uint8_t> frame) {
  Packet packet;
  packet.to_hardware = base::ToHex(frame.first(6));
  const std::string protocol = base::ToHex(frame.subspan(12, 2));
  if (protocol == "0806" && frame[21] == 1 && (frame[28] == 0 || frame[28] == 169)) {
    packet.what = "who has " + Dotted(&frame[38]) + ", tell " + Dotted(&frame[28]);
  } else if (protocol == "0800" && frame[23] == IPPROTO_UDP && frame.size() > 42 + 242) {
    constexpr const char* kTypes[] = {"",        "DISCOVER", "OFFER", "REQUEST",
                                      "DECLINE", "ACK",      "NAK",   "RELEASE"};
    packet.datagram.assign(frame.begin() + 42, frame.end());
    packet.what = kTypes[packet.datagram[242] % std::size(kTypes)];
    packet.route = Dotted(&frame[26]) + ":" + std::to_string(frame[35]) + " > " +
                   Dotted(&frame[30]) + ":" + std::to_string(frame[37]);
  }
  return packet;
}

}  // namespace

uint32_t Packet::xid() const {
  base::ByteReader reader(datagram);
  reader.Block(4);
  return reader.Big<uint32_t>();
}

testing::AssertionResult Follows(const Packet& earlier, const Packet& later, milliseconds least,
                                 milliseconds most) {
  const microseconds shortest = later.not_before - earlier.not_after;
  const microseconds longest = later.not_after - earlier.not_before;
  // Timers may fire a millisecond early.
  if (later.what != "nothing" && longest >= least - 1ms && shortest <= most) {
    return testing::AssertionSuccess();
  }
  return testing::AssertionFailure() << later.what << " came " << shortest / 1ms << " to "
                                     << longest / 1ms << " ms after " << earlier.what;
}

Wire::Wire(Side side, const std::string& console_end, const std::string& world_end)
    : side_(side), tap_(socket(AF_PACKET, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
  lab::Run("ip link set " + console_end + " up");
  lab::AwaitLink(world_end);
  const sockaddr_ll all = LinkAddress(ETH_P_ALL, if_nametoindex(console_end.c_str()));
  EXPECT_EQ(bind(tap_.get(), reinterpret_cast<const sockaddr*>(&all), sizeof all), 0);
  lab::InWorld([&] {
    world_index_ = if_nametoindex(world_end.c_str());
    world_arp_ = base::Descriptor(socket(AF_PACKET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    world_udp_ = base::Descriptor(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    const int on = 1;
    setsockopt(world_udp_.get(), SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    setsockopt(world_udp_.get(), SOL_SOCKET, SO_BINDTOIFINDEX, &world_index_, sizeof world_index_);
  });
  settled_ = Now();
}

void Wire::Send(const Bytes& datagram) {
  Broadcast(datagram);
  Settle();
}

void Wire::SendArp(const Bytes& packet) {
  SendTo(world_arp_, packet, LinkAddress(ETH_P_ARP, world_index_));
  Settle();
}

void Wire::Announce(const std::string& address, const std::string& hardware) {
  Bytes packet = FromHex("0001 0800 06 04 0002" + hardware);
  packet.resize(28);
  inet_pton(AF_INET, address.c_str(), &packet[14]);
  SendArp(packet);
}

void Wire::Pass(milliseconds time) {
  platform::PassTime(time);
  Settle();
}

Packet Wire::Take() {
  Settle();
  if (packets_.empty()) return {};
  const Packet packet = packets_.front();
  packets_.pop_front();
  return packet;
}

Packet Wire::Await() {
  Eventually([this] {
    Settle();
    return !packets_.empty();
  });
  return Take();
}

Packet Wire::Next(milliseconds limit, milliseconds step) {
  Settle();
  for (const microseconds end = Now() + limit; packets_.empty() && Now() < end;) Pass(step);
  return Take();
}

std::vector<std::string> Wire::TakeAll() {
  Settle();
  std::vector<std::string> all;
  for (const Packet& packet : std::exchange(packets_, {})) all.push_back(packet.what);
  return all;
}

void Wire::Broadcast(const Bytes& datagram) {
  const uint16_t port = side_ == kClient ? 68 : 67;
  SendTo(world_udp_, datagram, sockaddr_in{AF_INET, htons(port), {INADDR_BROADCAST}, {}});
}

// The thread holds its lock from the reading of a packet until it has run its timers. When the
// nudge has been read and the lock is free, everything that was due before has therefore been done.
void Wire::Settle() {
  const microseconds start = Now();
  ReadFrames();  // a full tap would miss the nudge
  const int nudges = nudges_seen_;
  Broadcast(kNudge);
  EXPECT_TRUE(Eventually([&] {
    ReadFrames();
    return nudges_seen_ > nudges &&
           !HasUnreadPackets(side_ == kClient ? "KroNetDhcp" : "KroNetDhcpd");
  }));
  ReadFrames();
  settled_ = start;
}

void Wire::ReadFrames() {
  base::Lock hold(*kroNetSyncGet(side_ == kClient ? 0 : 1));
  std::array<uint8_t, 2048> buffer;
  for (;;) {
    sockaddr_ll from = {};
    socklen_t from_size = sizeof from;
    const ssize_t size = recvfrom(tap_.get(), buffer.data(), buffer.size(), 0,
                                  reinterpret_cast<sockaddr*>(&from), &from_size);
    if (size < 0) return;
    const auto frame = std::span(buffer).first(size);
    if (from.sll_pkttype != PACKET_OUTGOING) {
      nudges_seen_ += std::ranges::equal(frame.last(kNudge.size()), kNudge);
    } else if (Packet packet = Decode(frame); packet.what != "nothing") {
      packet.not_before = settled_;
      packet.not_after = Now();
      packets_.push_back(packet);
    }
  }
}

LabTest::LabTest() { EXPECT_EQ(kroNetInit(), 0); }

void LabTest::KillRouter() {
  pid_t router = 0;
  ASSERT_TRUE(std::ifstream("/run/router.pid") >> router);
  kill(router, SIGKILL);
  waitpid(router, nullptr, 0);
}

std::string LabTest::Addresses(const std::string& interface) {
  return lab::Run("printf %s \"$(ip -4 -br address show " + interface +
                  " | awk '{$1 = $2 = \"\"; print}' | xargs)\"");
}
