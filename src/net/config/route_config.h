// Changes routes and ARP entries. The calls keep no state and are safe from any thread. Adding a
// route that exists is a failure, and so is deleting one that doesn't. Results: config_error.h.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"
#include "net/libnet/address.h"
#include "net/libnet/interface_name.h"

// Adds a route through a gateway. It leads to the single host `destination` if `host` isn't 0 or
// `netmask` is null, and otherwise to the whole subnet.
int32_t kroNetConfigAddRoute(const KroNetInAddr* destination, const KroNetInAddr* gateway,
                             const KroNetInAddr* netmask, int32_t host);
// Deletes a route through a gateway. If `gateway` is null, any gateway matches.
int32_t kroNetConfigDelRoute(const KroNetInAddr* destination, const KroNetInAddr* gateway,
                             const KroNetInAddr* netmask);

// Sends all multicasts out on the interface that has this address.
int32_t kroNetConfigAddMRoute(const KroNetInAddr* address);
// Deletes the route that kroNetConfigAddMRoute has added.
int32_t kroNetConfigDelMRoute(const KroNetInAddr* address);

// Replaces the default route. If that fails, this call keeps trying for 40 ms, because most callers
// don't try again.
//
// Some providers have a gateway outside the console's subnet. It can be used only if `interface` is
// the interface that leads to it.
int32_t kroNetConfigSetDefaultRoute(const KroNetInAddr* gateway,
                                    int32_t interface = KRO_NET_IF_ALL);
int32_t kroNetConfigDelDefaultRoute();
// Reads the gateway of the default route. Returns 1 for success, not 0. After a failure, the result
// is net::config::kNoDefaultRoute or a code of net/libnet/net_error.h.
int32_t kroNetConfigGetDefaultRoute(KroNetInAddr* gateway);

// Deletes the interface's routes and ARP entries, except for routes through a gateway. Returns
// net::config::kNoRouteList if the interface has no routes at all.
int32_t kroNetConfigFlushRoute(int32_t interface);

// Stores the hardware address of a neighbour permanently, on the interface whose subnet contains
// `address`.
int32_t kroNetConfigAddArp(const KroNetEtherAddr* hardware_address, const KroNetInAddr* address);
// Deletes the entry of a neighbour. The call succeeds even if there is none, unless the address has
// a host route instead (net::config::kArpNotNeighbor). `hardware_address` is ignored.
int32_t kroNetConfigDelArp(const KroNetEtherAddr* hardware_address, const KroNetInAddr* address);
