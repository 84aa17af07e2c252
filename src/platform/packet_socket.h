// Sockets below the IP layer, for a DHCP client: its interface has no address yet, but it must send
// and receive. Both are used with the calls of socket.h and event_set.h and see the packets of all
// interfaces. They need a network of one's own: network_interface.h.
#pragma once

#include <cstdint>

#include "platform/errors.h"

namespace platform {

// A UDP socket on port 68 that also receives what is meant for an address that the interface
// doesn't have yet. ReceiveParts tells the interface and the sender. What is sent to
// 255.255.255.255 leaves from 0.0.0.0 on the interface of the option kOutgoingInterface, which must
// be set; everything else goes the ordinary way, from the interface's address.
int32_t OpenDhcpClientSocket(const char* name);

// Receives every ARP packet: Receive gives its 28 bytes, ReceiveParts also the interface.
int32_t OpenArpSocket(const char* name);
// Asks on the interface who has `target`, in the name of `sender`, which may be 0. Network order.
int32_t SendArpRequest(int32_t socket, int32_t interface_index, uint32_t sender, uint32_t target);

}  // namespace platform
