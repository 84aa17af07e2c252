#include "platform/net/packet_socket.h"

#include <arpa/inet.h>
#include <linux/filter.h>
#include <linux/if_packet.h>
#include <net/ethernet.h>
#include <netinet/if_ether.h>
#include <netinet/ip.h>
#include <netinet/udp.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "base/byte_reader.h"
#include "base/internet_checksum.h"
#include "platform/net/network_interface.h"
#include "platform/net/own_network.h"
#include "platform/net/socket_table.h"

namespace platform {
namespace {

constexpr uint16_t kServerPort = 67;
constexpr uint16_t kClientPort = 68;

// A socket for packets of one protocol, without their Ethernet headers. It receives none until it
// is bound.
base::Descriptor OpenPackets() {
  return base::Descriptor(socket(AF_PACKET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

sockaddr_ll LinkAddress(uint16_t protocol, int32_t interface_index) {
  sockaddr_ll address = {};
  address.sll_family = AF_PACKET;
  address.sll_protocol = htons(protocol);
  address.sll_ifindex = interface_index;
  return address;
}

bool BindTo(int descriptor, uint16_t protocol) {
  const sockaddr_ll address = LinkAddress(protocol, 0);
  return bind(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

int32_t Broadcast(int32_t socket, uint16_t protocol, int32_t interface_index,
                  std::span<const uint8_t> packet) {
  sockaddr_ll address = LinkAddress(protocol, interface_index);
  address.sll_halen = ETH_ALEN;
  std::fill_n(address.sll_addr, ETH_ALEN, 0xff);
  return static_cast<int32_t>(
      ResultOf(int64_t{sendto(socket, packet.data(), packet.size(), 0,
                              reinterpret_cast<const sockaddr*>(&address), sizeof address)}));
}

template <size_t size>
bool Filter(int descriptor, const sock_filter (&program)[size]) {
  const sock_fprog filter = {size, const_cast<sock_filter*>(program)};
  return setsockopt(descriptor, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter) == 0;
}

// Lets through only UDP datagrams for the client's port, and no fragments.
constexpr sock_filter kOnlyDhcp[] = {
    BPF_STMT(BPF_LD | BPF_B | BPF_ABS, 9),  // protocol
    BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, IPPROTO_UDP, 0, 6),
    BPF_STMT(BPF_LD | BPF_H | BPF_ABS, 6),  // more fragments, offset
    BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, 0x3fff, 4, 0),
    BPF_STMT(BPF_LDX | BPF_B | BPF_MSH, 0),  // size of the IP header
    BPF_STMT(BPF_LD | BPF_H | BPF_IND, 2),   // destination port
    BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, kClientPort, 0, 1),
    BPF_STMT(BPF_RET | BPF_K, 0xffffffff),
    BPF_STMT(BPF_RET | BPF_K, 0),
};
constexpr sock_filter kNothing[] = {BPF_STMT(BPF_RET | BPF_K, 0)};

// Opens an ordinary UDP socket beside the one for packets. It sends what isn't broadcast, and it
// occupies the port: otherwise Linux would report to every server that the port is unreachable. It
// receives nothing, since the other socket receives everything. It shares the port with the DHCP
// clients that the host may have for interfaces of its own. Linux gives a datagram to only one of
// them, so SendDhcp binds the socket to the interface that it sends through.
base::Descriptor OpenOrdinarySocket() {
  base::Descriptor ordinary(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  const int share = 1;
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(kClientPort);
  const bool ready =
      ordinary && Filter(ordinary.get(), kNothing) &&
      setsockopt(ordinary.get(), SOL_SOCKET, SO_REUSEADDR, &share, sizeof share) == 0 &&
      bind(ordinary.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
  return ready ? std::move(ordinary) : base::Descriptor();
}

template <typename T>
std::span<const uint8_t> BytesOf(const T& value) {
  return {reinterpret_cast<const uint8_t*>(&value), sizeof value};
}

std::vector<uint8_t> BroadcastDatagram(std::span<const uint8_t> message) {
  const auto udp_size = static_cast<uint16_t>(sizeof(udphdr) + message.size());
  iphdr ip = {};
  ip.version = 4;
  ip.ihl = sizeof ip / 4;
  ip.tot_len = htons(static_cast<uint16_t>(sizeof ip + udp_size));
  ip.ttl = 64;
  ip.protocol = IPPROTO_UDP;
  ip.daddr = INADDR_BROADCAST;
  ip.check = base::InternetChecksum(BytesOf(ip));

  udphdr udp = {};
  udp.source = htons(kClientPort);
  udp.dest = htons(kServerPort);
  udp.len = htons(udp_size);

  std::vector<uint8_t> packet;
  const auto append = [&packet](std::span<const uint8_t> bytes) {
    packet.insert(packet.end(), bytes.begin(), bytes.end());
  };
  append(BytesOf(udp));
  append(message);
  // UDP's checksum also covers the addresses, the protocol and the size.
  constexpr uint32_t kBroadcastAddress = 0xffff + 0xffff;
  udp.check = base::InternetChecksum(packet, kBroadcastAddress + IPPROTO_UDP + udp_size);
  memcpy(packet.data(), &udp, sizeof udp);
  packet.insert(packet.begin(), BytesOf(ip).begin(), BytesOf(ip).end());
  return packet;
}

int32_t SendOrdinary(int descriptor, uint32_t to, std::span<const uint8_t> message) {
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(kServerPort);
  address.sin_addr.s_addr = to;
  return static_cast<int32_t>(
      ResultOf(int64_t{sendto(descriptor, message.data(), message.size(), MSG_NOSIGNAL,
                              reinterpret_cast<const sockaddr*>(&address), sizeof address)}));
}

// Returns the contents of the UDP datagram in an IP packet.
std::span<const uint8_t> PayloadOf(std::span<const uint8_t> packet) {
  base::ByteReader ip(packet);
  const size_t ip_size = (ip.Big<uint8_t>() & 0xf) * size_t{4};
  base::ByteReader udp(packet);
  udp.Block(ip_size + 4);
  const auto udp_size = udp.Big<uint16_t>();
  udp.Block(2);
  return udp_size < sizeof(udphdr) ? std::span<const uint8_t>()
                                   : udp.Block(udp_size - sizeof(udphdr));
}

}  // namespace

int32_t OpenDhcpClientSocket(const char* name) {
  if (!OwnsNetwork()) return -kNotPermitted;
  base::Descriptor ordinary = OpenOrdinarySocket();
  if (!ordinary) return ResultOf(-1);
  base::Descriptor packets = OpenPackets();
  if (!packets || !Filter(packets.get(), kOnlyDhcp) || !BindTo(packets.get(), ETH_P_IP)) {
    return ResultOf(-1);
  }
  return SocketTable::Get().Add(
      std::move(packets),
      {.kind = SocketKind::kUdp, .name = name, .ordinary_socket = std::move(ordinary)});
}

int32_t SendDhcp(int32_t socket, int32_t interface_index, uint32_t to,
                 std::span<const uint8_t> message) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  const Socket* const known = table.Find(socket);
  if (known == nullptr) return -kBadDescriptor;
  const int ordinary = known->ordinary_socket.get();
  if (setsockopt(ordinary, SOL_SOCKET, SO_BINDTOIFINDEX, &interface_index,
                 sizeof interface_index) != 0) {
    return ResultOf(-1);
  }
  if (to != INADDR_BROADCAST) return SendOrdinary(ordinary, to, message);
  const int32_t result = Broadcast(socket, ETH_P_IP, interface_index, BroadcastDatagram(message));
  return result < 0 ? result : static_cast<int32_t>(message.size());
}

int32_t OpenArpSocket(const char* name) {
  if (!OwnsNetwork()) return -kNotPermitted;
  base::Descriptor packets = OpenPackets();
  if (!packets || !BindTo(packets.get(), ETH_P_ARP)) return ResultOf(-1);
  return SocketTable::Get().Add(std::move(packets), {.kind = SocketKind::kArp, .name = name});
}

int32_t SendArpRequest(int32_t socket, int32_t interface_index, uint32_t sender, uint32_t target) {
  InterfaceRecord interface;
  const int32_t found = GetInterface(GetInterfaceName(interface_index).c_str(), &interface);
  if (found != 0) return found;

  ether_arp request = {};
  request.arp_hrd = htons(ARPHRD_ETHER);
  request.arp_pro = htons(ETH_P_IP);
  request.arp_hln = ETH_ALEN;
  request.arp_pln = sizeof sender;
  request.arp_op = htons(ARPOP_REQUEST);
  memcpy(request.arp_sha, interface.hardware_address, ETH_ALEN);
  memcpy(request.arp_spa, &sender, sizeof sender);
  memcpy(request.arp_tpa, &target, sizeof target);
  const int32_t result = Broadcast(socket, ETH_P_ARP, interface_index, BytesOf(request));
  return result < 0 ? result : 0;
}

int32_t ReceivePacket(int32_t socket, std::span<uint8_t> buffer, int32_t* interface_index) {
  std::array<uint8_t, 65536> packet;
  sockaddr_ll from = {};
  socklen_t from_size = sizeof from;
  const ssize_t size = recvfrom(socket, packet.data(), packet.size(), MSG_DONTWAIT,
                                reinterpret_cast<sockaddr*>(&from), &from_size);
  if (size < 0) return ResultOf(-1);
  *interface_index = from.sll_ifindex;
  std::span<const uint8_t> content(packet.data(), static_cast<size_t>(size));
  if (ntohs(from.sll_protocol) == ETH_P_IP) content = PayloadOf(content);
  const size_t count = std::min(content.size(), buffer.size());
  std::copy_n(content.begin(), count, buffer.begin());
  return static_cast<int32_t>(count);
}

}  // namespace platform
