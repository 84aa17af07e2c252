// The hardware addresses of neighbours. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"

struct KroNetArpInfo {
  KroNetInAddr address;             // in
  KroNetEtherAddr hardwareAddress;  // out
};

enum KroNetArpFlag : int32_t {
  KRO_NET_ARP_NO_PING = 0x1,
  KRO_NET_ARP_NO_WAIT = 0x2,  // the ping only helps a later call
};

// More than 0 if the address is known, else net::kNoEntry. An unknown one is pinged first, which
// can take three seconds.
int32_t kroNetGetArpInfo(KroNetArpInfo* entry, int32_t flags);
