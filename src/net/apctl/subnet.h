// The access point's subnet, which must differ from that of the console's connection. Only the
// files of this folder use it.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/libnet/interface_name.h"

namespace net::apctl {

constexpr int32_t kInterface = KRO_NET_IF_WLAN1;
constexpr KroNetInAddr kNetmask = Ipv4(255, 255, 255, 0);

// Chooses the access point's address and sets it, together with the multicast route. Stores the
// address in `address`.
int32_t _kro_net_apctl_set_ap_ip_address(KroNetInAddr* address);

// Returns true if the address is in the access point's subnet. It doesn't only check: if so, it
// also removes the access point's own address. Any thread may call it.
bool _kro_net_apctl_check_ip_addr_conflict(KroNetInAddr address, KroNetInAddr netmask);

}  // namespace net::apctl
