// The hardware addresses of neighbours. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"

struct KroNetArpInfo {
  KroNetInAddr address;             // the caller asks about this one
  KroNetEtherAddr hardwareAddress;  // the answer
};

enum KroNetArpFlag : int32_t {
  KRO_NET_ARP_NO_PING = 0x1,  // only looks at what the kernel knows already
  KRO_NET_ARP_NO_WAIT = 0x2,  // sends the ping, but leaves its result to a later call
};

// Finds the hardware address of a neighbour. If the kernel doesn't know it, the neighbour is pinged
// first, which can take three seconds. Returns more than 0 if the address is found, and otherwise
// net::kNoEntry. `flags` are KroNetArpFlags.
int32_t kroNetGetArpInfo(KroNetArpInfo* entry, int32_t flags);
