// The PPPoE client. It connects through an access concentrator on a wired interface, and sets the
// default route, the multicast route and the DNS servers for as long as the link is up. There is
// one client in the process. Results: pppoe_error.h, or those of the socket layer.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"

enum KroNetPppoeOption : uint32_t {
  // Uses `dnsServers`, and doesn't ask the peer for any.
  KRO_NET_PPPOE_OPTION_MANUAL_DNS = 0x1,
};

struct KroNetPppoeParam {
  KroNetInAddr dnsServers[2];
  char userName[128];
  char password[128];
  int32_t mtu;       // 1 to 1491; anything else leaves it to the system
  uint32_t options;  // KroNetPppoeOption
};
static_assert(sizeof(KroNetPppoeParam) == 272);

enum KroNetPppoeEvent : int32_t {
  // The connection is up: address, routes and DNS servers are set.
  KRO_NET_PPPOE_EVENT_CONNECTED = 1,
  // The connection has ended: address, routes and DNS servers are removed. This is always the last
  // event. Its code is the error's, or 0 after kroNetPppoeStop.
  KRO_NET_PPPOE_EVENT_ENDED = 2,
  // The connection is about to end although nobody has called kroNetPppoeStop. The code is negative
  // and says why.
  KRO_NET_PPPOE_EVENT_ERROR = 3,
};

// Called for every event. The callback runs on the client's thread, and must not start or stop the
// client.
using KroNetPppoeCallback = void (*)(void* argument, int32_t event, int32_t code);

// Begins to connect and returns. The callback, which may be null, reports the progress. If this
// call fails, the callback is never called. The interfaces are name indexes
// (net/libnet/interface_name.h), and `pppoe_interface` is KRO_NET_IF_PPPOE0. The stack size and the
// priority are ignored.
int32_t kroNetPppoeStart(int32_t ether_interface, int32_t pppoe_interface,
                         KroNetPppoeCallback callback, void* argument, int32_t stack_size,
                         int32_t priority, const KroNetPppoeParam* parameter);

// Ends the connection, and returns after the last event. It must be called before the next start,
// even if the connection has ended by itself. `interface` is ignored.
int32_t kroNetPppoeStop(int32_t interface);
