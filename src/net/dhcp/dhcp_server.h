// The DHCP server (RFC 2131) for the devices that join the console's own access point: it leases
// the addresses just above its own, for 60 seconds at a time, and forgets who doesn't renew.
// Results: dhcp_error.h.
//
// One server runs at a time, on the thread "KroNetDhcpd". Both calls are safe from any thread.
#pragma once

#include <cstdint>

#include "net/dhcp/dhcp_error.h"
#include "net/libnet/address.h"

struct KroNetDhcpdParam {
  KroNetInAddr address;  // the server's own, which the interface has already
  KroNetInAddr netmask;
  KroNetInAddr router;
  KroNetInAddr dnsServers[2];
  int32_t clientLimit;  // 1 to 16; anything else is 16
};

enum KroNetDhcpdEvent : int32_t {
  KRO_NET_DHCPD_EVENT_SEND_FAILED = 0,  // with the socket layer's code
};

// Runs on the server's thread with its lock held, and must neither start nor stop it.
using KroNetDhcpdCallback = void (*)(void* argument, int32_t event, int32_t code);

// `interface` is KRO_NET_IF_ETH0, _WLAN0 or _WLAN1 (net/libnet/interface_name.h). The callback may
// be null. Stack size and priority make no difference.
int32_t kroNetDhcpdStart(int32_t interface, KroNetDhcpdCallback callback, void* argument,
                         int32_t stack_size, int32_t priority, const KroNetDhcpdParam* parameters);

int32_t kroNetDhcpdStop(int32_t interface);
