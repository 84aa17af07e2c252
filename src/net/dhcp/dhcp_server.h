// The DHCP server (RFC 2131) for the devices that join the console's own access point. It leases
// the addresses that follow its own, for 60 seconds at a time, and forgets devices that don't renew
// their lease. Results: dhcp_error.h.
//
// One server runs at a time, on the thread "KroNetDhcpd". All calls are safe from any thread.
#pragma once

#include <cstdint>

#include "net/dhcp/dhcp_error.h"
#include "net/libnet/address.h"

struct KroNetDhcpdParam {
  KroNetInAddr address;  // the server's own; the interface must have it already
  KroNetInAddr netmask;
  KroNetInAddr router;
  KroNetInAddr dnsServers[2];
  int32_t clientLimit;  // how many devices can have an address, 1 to 16; any other number means 16
};

enum KroNetDhcpdEvent : int32_t {
  KRO_NET_DHCPD_EVENT_SEND_FAILED = 0,  // the code is the socket layer's
};

// Called for every event. The callback runs on the server's thread with its lock held, and must not
// start or stop the server.
using KroNetDhcpdCallback = void (*)(void* argument, int32_t event, int32_t code);

// Starts the server. `interface` is KRO_NET_IF_ETH0, KRO_NET_IF_WLAN0 or KRO_NET_IF_WLAN1
// (net/libnet/interface_name.h). The callback may be null. The stack size and the priority are
// ignored.
int32_t kroNetDhcpdStart(int32_t interface, KroNetDhcpdCallback callback, void* argument,
                         int32_t stack_size, int32_t priority, const KroNetDhcpdParam* parameters);

// Stops the server. Returns net::dhcp::kOtherInterface, and changes nothing, if it runs on another
// interface.
int32_t kroNetDhcpdStop(int32_t interface);
