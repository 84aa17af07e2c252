#include "net/libnet/info/arp.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "base/internet_checksum.h"
#include "net/libnet/guard.h"
#include "net/libnet/random.h"
#include "net/libnet/socket.h"
#include "platform/net/route.h"

namespace net {
namespace {

// Returns the size of the route table if the address is in it, and otherwise kNoEntry.
int32_t get_arp_info_internal(KroNetArpInfo* entry) {
  std::vector<platform::Route> routes;
  const int32_t result = FromPlatform(platform::ListRoutes(&routes));
  if (result < 0) return result;
  const auto neighbor = std::ranges::find_if(routes, [=](const platform::Route& route) {
    return (route.flags & platform::kRouteNeighbor) != 0 && route.destination == entry->address;
  });
  if (neighbor == routes.end()) return kNoEntry;
  std::ranges::copy(neighbor->hardware_address, entry->hardwareAddress.bytes);
  return static_cast<int32_t>(routes.size());
}

// A ping: type, code, checksum, identifier, sequence number, and one byte of data.
using EchoRequest = std::array<uint8_t, 9>;

EchoRequest MakeEchoRequest(uint32_t identifier_and_sequence) {
  constexpr uint8_t kEcho = 8;
  EchoRequest request = {kEcho};
  memcpy(&request[4], &identifier_and_sequence, sizeof identifier_and_sequence);
  const uint16_t checksum = base::InternetChecksum(request);
  memcpy(&request[2], &checksum, sizeof checksum);
  return request;
}

// Pings a host, so that the kernel asks for its hardware address. Even a host that doesn't answer
// pings answers that question.
void send_ping(KroNetInAddr address, EchoRequest packet, bool wait) {
  constexpr int32_t kIcmp = 1;
  constexpr int32_t kPatience = 3'000'000;
  const Socket socket(kroNetSocket("KroNetPing", KRO_NET_AF_INET, platform::kRaw, kIcmp));
  const KroNetSockaddr peer = {.address = address};
  // The socket is connected, so that the ICMP packets of other hosts don't end the wait.
  if (!socket || kroNetConnect(socket.get(), &peer, sizeof peer) < 0) return;
  if (kroNetSend(socket.get(), packet.data(), packet.size(), 0) < 0 || !wait) return;
  SetOption(socket.get(), platform::kSocketLevel, platform::kReceiveTimeout, kPatience);
  kroNetRecv(socket.get(), packet.data(), packet.size(), 0);
}

int32_t libnet_get_arp_info(KroNetArpInfo* entry, int32_t flags) REQUIRES(library_lock) {
  const int32_t result = get_arp_info_internal(entry);
  if (result != kNoEntry || (flags & KRO_NET_ARP_NO_PING) != 0) return result;

  const bool wait = (flags & KRO_NET_ARP_NO_WAIT) == 0;
  const EchoRequest request = MakeEchoRequest(libnet_get_random());
  {
    base::Unlock others(library_lock);
    send_ping(entry->address, request, wait);
  }
  return wait ? get_arp_info_internal(entry) : kNoEntry;
}

}  // namespace
}  // namespace net

int32_t kroNetGetArpInfo(KroNetArpInfo* entry, int32_t flags) {
  return net::Locked([&]() REQUIRES(net::library_lock) {
    constexpr int32_t kKnownFlags = KRO_NET_ARP_NO_PING | KRO_NET_ARP_NO_WAIT;
    if (entry == nullptr || (flags & ~kKnownFlags) != 0) return net::kInvalid;
    return net::libnet_get_arp_info(entry, flags);
  });
}
