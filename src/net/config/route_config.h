// Changes routes and ARP entries. The calls keep no state and are safe from any thread. Adding a
// route that exists is a failure, and so is deleting one that doesn't. Results: config_error.h.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"
#include "net/libnet/address.h"

// A route through a gateway; to the one host `destination` if `host` isn't 0 or `netmask` is null.
int32_t kroNetConfigAddRoute(const KroNetInAddr* destination, const KroNetInAddr* gateway,
                             const KroNetInAddr* netmask, int32_t host);
// A null `gateway` stands for any.
int32_t kroNetConfigDelRoute(const KroNetInAddr* destination, const KroNetInAddr* gateway,
                             const KroNetInAddr* netmask);

// The route of all multicasts, to the interface that has `address`.
int32_t kroNetConfigAddMRoute(const KroNetInAddr* address);
int32_t kroNetConfigDelMRoute(const KroNetInAddr* address);

// Replaces the one that there was.
int32_t kroNetConfigSetDefaultRoute(const KroNetInAddr* gateway);
int32_t kroNetConfigDelDefaultRoute();
// 1 (not 0), net::config::kNoDefaultRoute, or a code of net/libnet/net_error.h.
int32_t kroNetConfigGetDefaultRoute(KroNetInAddr* gateway);

// Deletes the routes and ARP entries of the interface with this name index, but for the routes
// through a gateway. net::config::kNoRouteList if it has none at all.
int32_t kroNetConfigFlushRoute(int32_t interface);

// A permanent entry, on the interface whose subnet holds the address.
int32_t kroNetConfigAddArp(const KroNetEtherAddr* hardware_address, const KroNetInAddr* address);
// Succeeds also if there is no entry. `hardware_address` is not looked at.
int32_t kroNetConfigDelArp(const KroNetEtherAddr* hardware_address, const KroNetInAddr* address);
