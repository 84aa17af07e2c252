// Sockets below the IP layer, for a DHCP client: its interface has no address yet, but it must send
// and receive. They see the packets of all interfaces. Event sets take them as members, CloseSocket
// closes them. They need a network of one's own: network_interface.h.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

// UDP on port 68. Also receives what is meant for an address that the interface doesn't have yet.
int32_t OpenDhcpClientSocket(const char* name);
// Sends to port 67 of `to` (network order) on the interface: to 255.255.255.255 with the sender
// 0.0.0.0, to all others from the interface's address.
int32_t SendDhcp(int32_t socket, int32_t interface_index, uint32_t to,
                 std::span<const uint8_t> message);

// Receives every ARP packet.
int32_t OpenArpSocket(const char* name);
// Asks on the interface who has `target`, in the name of `sender`, which may be 0. Network order.
int32_t SendArpRequest(int32_t socket, int32_t interface_index, uint32_t sender, uint32_t target);

// The next packet and the interface that it came in on: from an ARP socket the 28 bytes of ARP,
// from a DHCP socket what the UDP datagram holds. Returns its size, cut to the buffer. Never waits:
// -kWouldBlock if there is none.
int32_t ReceivePacket(int32_t socket, std::span<uint8_t> buffer, int32_t* interface_index);

}  // namespace platform
