// Changes the state and the addresses of interfaces. The calls keep no state and are safe from any
// thread. `interface` is a name index (net/libnet/interface_name.h); one that is none, such as -1,
// makes the call fail and changes nothing. Results: config_error.h.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"
#include "net/libnet/address.h"
#include "net/libnet/info/interfaces.h"

// A success is followed by the interface's up or down event, also if it was in that state before; a
// failure by none. Going down, an interface loses its routes but keeps its addresses.
int32_t kroNetConfigUpInterface(int32_t interface);
int32_t kroNetConfigDownInterface(int32_t interface);
// There is nothing to clean up: 0.
int32_t kroNetConfigCleanUpAllInterfaces();

int32_t kroNetConfigSetIfmtu(int32_t interface, int32_t mtu);

// Fills in up to two entries; with zeros where there is no address, or the interface isn't there.
// 0, or a code of net/libnet/net_error.h.
int32_t kroNetConfigGetIfaddr(int32_t interface, KroNetIfaddr* entries, int32_t count);

// "Set" deletes the addresses first, and with the last of them go the interface's routes; "Add"
// doesn't. Each pointer may be null. `broadcast` is the peer on a point-to-point link. Without a
// netmask the address's class gives it. No address, or 0.0.0.0, adds nothing and succeeds.
int32_t kroNetConfigSetIfaddr(int32_t interface, const KroNetInAddr* address,
                              const KroNetInAddr* broadcast, const KroNetInAddr* netmask);
int32_t kroNetConfigAddIfaddr(int32_t interface, const KroNetInAddr* address,
                              const KroNetInAddr* broadcast, const KroNetInAddr* netmask);
// Deletes up to two addresses; none is a success too.
int32_t kroNetConfigDelIfaddr(int32_t interface);

// Up, the address, and the default route unless `gateway` is 0. Ends at the first failure.
int32_t ___kro_net_ctl_up(int32_t interface, KroNetInAddr address, KroNetInAddr netmask,
                          KroNetInAddr gateway);
// Without address and down, as far as that works: 0.
int32_t ___kro_net_ctl_down(int32_t interface);
