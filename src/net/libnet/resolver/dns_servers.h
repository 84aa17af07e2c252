// The one or two name servers that resolvers ask. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"

struct KroNetDnsInfo {
  KroNetInAddr servers[2];  // 0 for none
};

// The override if there is one, else the system's servers. Returns how many. When the system's have
// changed, the DNS cache is emptied.
int32_t kroNetGetDnsInfo(KroNetDnsInfo* info, int32_t flags);
// Sets the override; null removes it.
int32_t kroNetSetDnsInfo(const KroNetDnsInfo* info, int32_t flags);
// Sets the system's servers.
int32_t kroNetSetDnsInfoToKernel(const KroNetDnsInfo* info, int32_t flags);

// `reserved` is null.
int32_t kroNetClearDnsCache(const void* reserved);

namespace net {

// For kroNetInit: the first name server of "/etc/resolv.conf" becomes the system's.
void ___kro_net_ctl_set_dns();

}  // namespace net
