// Information about the interfaces. `interface` is a name index (net/libnet/interface_name.h).
// Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/libnet/interface_name.h"
#include "platform/net/network_interface.h"

using KroNetIfRecord = platform::InterfaceRecord;
using KroNetIfaddr = platform::InterfaceAddress;

// Reads the records of interfaces.
//
// For one interface, `records` has room for one record and `count` is 1. Returns 1, or 0 if the
// interface isn't there. If `records` is null and `count` is 0, the result only shows whether it is
// there.
//
// With KRO_NET_IF_ALL the call fills in up to `count` records and returns how many. If `records` is
// null, it returns how many interfaces there are.
int32_t kroNetGetIfList(int32_t interface, KroNetIfRecord* records, int32_t count);

// Lists the name indexes of the interfaces that are there, in the kernel's order, and returns how
// many. `which` is 1 to list "lo0" and "pppoe0" too, and 0 to leave them out.
int32_t kroNetGetIfnameNumList(int32_t* interfaces, int32_t count, int32_t which);

struct KroNetIfDelta {
  platform::InterfaceCounters sent;
  platform::InterfaceCounters received;
  uint32_t upSeconds;
};

// Stores in `delta` how much the counters have grown since the last call for this interface,
// whoever made that call. Everything is 0 for an interface that isn't there. `count` is 1.
int32_t kroNetGetIfListOnce(int32_t interface, KroNetIfDelta* delta, int32_t count);

// Reads the hardware address of "eth0", which identifies the console. Returns net::kNotPresent if
// that interface isn't there. `flags` is 0.
int32_t kroNetGetMacAddress(KroNetEtherAddr* address, int32_t flags);
