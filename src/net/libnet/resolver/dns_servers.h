// The one or two name servers that resolvers ask. The system's servers are set by DHCP, PPPoE or
// network control; a program may set others that are used instead (the override). `flags` is 0 in
// every call. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"

struct KroNetDnsInfo {
  KroNetInAddr servers[2];  // 0 for none
};

// Reads which name servers are used: the override if there is one, and otherwise the system's.
// Returns how many there are. If the system's servers have changed since the last call, the DNS
// cache is emptied.
int32_t kroNetGetDnsInfo(KroNetDnsInfo* info, int32_t flags);
// Sets the override, or removes it if `info` is null.
int32_t kroNetSetDnsInfo(const KroNetDnsInfo* info, int32_t flags);
// Sets the system's servers.
int32_t kroNetSetDnsInfoToKernel(const KroNetDnsInfo* info, int32_t flags);

// Empties the DNS cache. `reserved` is null.
int32_t kroNetClearDnsCache(const void* reserved);

namespace net {

// Makes the first name server of "/etc/resolv.conf" the system's only one. kroNetInit calls it.
void ___kro_net_ctl_set_dns();

}  // namespace net
