#include "net/apctl/subnet.h"

#include "net/config/interface_config.h"
#include "net/config/route_config.h"

namespace net::apctl {
namespace {

constexpr KroNetInAddr kUsualAddress = Ipv4(192, 168, 52, 1);
constexpr KroNetInAddr kOtherAddress = Ipv4(192, 168, 53, 1);

// Returns 0 if the interface has no address.
KroNetInAddr SubnetOf(int32_t interface) {
  KroNetIfaddr entry;
  kroNetConfigGetIfaddr(interface, &entry, 1);
  return entry.address & entry.netmask;
}

KroNetInAddr ChooseAddress() {
  KroNetInAddr taken = SubnetOf(KRO_NET_IF_ETH0);
  if (taken == 0) taken = SubnetOf(KRO_NET_IF_WLAN0);
  return taken == (kUsualAddress & kNetmask) ? kOtherAddress : kUsualAddress;
}

}  // namespace

int32_t _kro_net_apctl_set_ap_ip_address(KroNetInAddr* address) {
  // Looks again afterwards: the connection may have taken the subnet in between, and seen no
  // conflict because the address wasn't there yet.
  do {
    *address = ChooseAddress();
    const int32_t result = kroNetConfigSetIfaddr(kInterface, address, nullptr, &kNetmask);
    if (result < 0) return result;
  } while (*address != ChooseAddress());
  kroNetConfigAddMRoute(address);
  return 0;
}

bool _kro_net_apctl_check_ip_addr_conflict(KroNetInAddr address, KroNetInAddr netmask) {
  const KroNetInAddr subnet = SubnetOf(kInterface);
  if (subnet == 0 || subnet != (address & netmask)) return false;
  kroNetConfigDelIfaddr(kInterface);
  return true;
}

}  // namespace net::apctl
