// What is known about the interfaces. `interface` is a name index (net/libnet/interface_name.h).
// Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/libnet/interface_name.h"
#include "platform/net/network_interface.h"

using KroNetIfRecord = platform::InterfaceRecord;
using KroNetIfaddr = platform::InterfaceAddress;

// Of one interface: 1 if it is there, else 0; it takes one record, or none and a `count` of 0.
// With KRO_NET_IF_ALL: how many records it has filled in; without records, how many there are.
int32_t kroNetGetIfList(int32_t interface, KroNetIfRecord* records, int32_t count);

// The name indexes of the interfaces that are there, in the kernel's order; returns how many. "lo0"
// and "pppoe0" count with `which` 1, but not with 0.
int32_t kroNetGetIfnameNumList(int32_t* interfaces, int32_t count, int32_t which);

struct KroNetIfDelta {
  platform::InterfaceCounters sent;
  platform::InterfaceCounters received;
  uint32_t upSeconds;
};

// What the counters have gained since the last call for this interface, whoever made it. Zeros for
// an interface that isn't there. `count` is 1.
int32_t kroNetGetIfListOnce(int32_t interface, KroNetIfDelta* delta, int32_t count);

// That of "eth0"; net::kNotPresent without it.
int32_t kroNetGetMacAddress(KroNetEtherAddr* address, int32_t flags);
