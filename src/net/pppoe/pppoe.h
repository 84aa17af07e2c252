// The PPPoE client: connects through an access concentrator on a wired interface, and keeps the
// default route, the multicast route and the DNS servers for as long as the link stands. There is
// one in the process. Results: pppoe_error.h, or those of the socket layer.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"

enum KroNetPppoeOption : uint32_t {
  KRO_NET_PPPOE_OPTION_MANUAL_DNS = 0x1,  // the parameter's DNS servers; the peer isn't asked
};

struct KroNetPppoeParam {
  KroNetInAddr dnsServers[2];
  char userName[128];
  char password[128];
  int32_t mtu;  // counts from 1 to 1491
  uint32_t options;
};
static_assert(sizeof(KroNetPppoeParam) == 272);

enum KroNetPppoeEvent : int32_t {
  // Address, routes and DNS servers are set.
  KRO_NET_PPPOE_EVENT_CONNECTED = 1,
  // All of that is gone again. Always the last event; its code is the error's, or 0 after a stop.
  KRO_NET_PPPOE_EVENT_ENDED = 2,
  // Comes before every end that nobody has asked for, with a negative code.
  KRO_NET_PPPOE_EVENT_ERROR = 3,
};

// Runs on the client's thread, and may neither start nor stop the client.
using KroNetPppoeCallback = void (*)(void* argument, int32_t event, int32_t code);

// Begins to connect; the callback, which may be null, tells how it goes. After a failure of this
// call it never runs. The interfaces are name indexes (net/libnet/interface_name.h), the second one
// KRO_NET_IF_PPPOE0. The thread has the socket layer's stack size and priority, whatever is given.
int32_t kroNetPppoeStart(int32_t ether_interface, int32_t pppoe_interface,
                         KroNetPppoeCallback callback, void* argument, int32_t stack_size,
                         int32_t priority, const KroNetPppoeParam* parameter);

// Returns after the last event. A client that has ended by itself needs it too, before the next
// start. `interface` is not looked at.
int32_t kroNetPppoeStop(int32_t interface);
