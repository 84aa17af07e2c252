// Sockets below the IP layer. The DHCP client needs them, because it must send and receive while
// its interface has no address yet. They get the packets of all interfaces.
//
// Such a socket can be a member of an event set, and CloseSocket (socket.h) closes it. It can be
// opened only in a network that belongs to the process (network_interface.h).
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

// Opens a socket for UDP on port 68. It also receives datagrams for an address that the interface
// doesn't have yet.
int32_t OpenDhcpClientSocket(const char* name);
// Sends a DHCP message through the interface to port 67 of `to`, which is in network order. The
// sender is the interface's address, or 0.0.0.0 if `to` is 255.255.255.255. Returns the size of the
// message.
int32_t SendDhcp(int32_t socket, int32_t interface_index, uint32_t to,
                 std::span<const uint8_t> message);

// Opens a socket that receives every ARP packet.
int32_t OpenArpSocket(const char* name);
// Asks through the interface who has the address `target`. `sender` is the address that the
// question has as its sender, or 0. Addresses are in network order.
int32_t SendArpRequest(int32_t socket, int32_t interface_index, uint32_t sender, uint32_t target);

// Reads the next packet and the index of the interface that it came in on. An ARP socket gives the
// 28 bytes of ARP, a DHCP socket the contents of the UDP datagram. What doesn't fit into `buffer`
// is lost. Returns how many bytes it has written. Never waits: returns -kWouldBlock if there is no
// packet.
int32_t ReceivePacket(int32_t socket, std::span<uint8_t> buffer, int32_t* interface_index);

}  // namespace platform
