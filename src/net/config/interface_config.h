// Changes the state and the addresses of interfaces. The calls keep no state and are safe from any
// thread. `interface` is a name index (net/libnet/interface_name.h); for any other number, such as
// -1, a call fails and changes nothing. Results: config_error.h.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"
#include "net/libnet/address.h"
#include "net/libnet/info/interfaces.h"

// Brings an interface up. If that succeeds, the interface's event "up" follows, even if it was up
// already; after a failure no event comes.
int32_t kroNetConfigUpInterface(int32_t interface);
// Brings an interface down. It loses its routes but keeps its addresses. If that succeeds, the
// interface's event "down" follows, even if it was down already; after a failure no event comes.
int32_t kroNetConfigDownInterface(int32_t interface);
// Does nothing and returns 0: there is nothing to clean up here.
int32_t kroNetConfigCleanUpAllInterfaces();

int32_t kroNetConfigSetIfmtu(int32_t interface, int32_t mtu);

// Reads the interface's addresses into up to two entries. An entry is filled with zeros if there is
// no such address, or the interface isn't there. Returns 0, or a code of net/libnet/net_error.h.
int32_t kroNetConfigGetIfaddr(int32_t interface, KroNetIfaddr* entries, int32_t count);

// Replaces all addresses of the interface with this one. The routes that depend on the old
// addresses are lost. If this is already the interface's only address, and `broadcast` is null,
// nothing changes.
//
// Each pointer may be null. `broadcast` is the peer's address on a point-to-point link. Without a
// netmask, that of the address's class is used. If there is no address, or it is 0.0.0.0, the old
// addresses are deleted and the call succeeds.
int32_t kroNetConfigSetIfaddr(int32_t interface, const KroNetInAddr* address,
                              const KroNetInAddr* broadcast, const KroNetInAddr* netmask);
// Gives the interface one more address. The pointers are those of kroNetConfigSetIfaddr. If there
// is no address, or it is 0.0.0.0, the call changes nothing and succeeds.
int32_t kroNetConfigAddIfaddr(int32_t interface, const KroNetInAddr* address,
                              const KroNetInAddr* broadcast, const KroNetInAddr* netmask);
// Deletes the interface's addresses, up to two of them. The call succeeds even if there was none.
int32_t kroNetConfigDelIfaddr(int32_t interface);

// Brings the interface up, sets its address, and sets the default route unless `gateway` is 0.
// Stops at the first failure and returns it.
int32_t ___kro_net_ctl_up(int32_t interface, KroNetInAddr address, KroNetInAddr netmask,
                          KroNetInAddr gateway);
// Deletes the interface's addresses and brings it down. Returns 0 even if that fails.
int32_t ___kro_net_ctl_down(int32_t interface);
