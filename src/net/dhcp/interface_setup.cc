#include "net/dhcp/interface_setup.h"

#include "net/config/interface_config.h"
#include "net/config/route_config.h"
#include "net/libnet/resolver/dns_servers.h"

namespace net::dhcp {
namespace {

void SetDnsServers(KroNetInAddr first, KroNetInAddr second) {
  const KroNetDnsInfo info = {{first, second}};
  kroNetSetDnsInfoToKernel(&info, 0);
}

}  // namespace

int32_t InterfaceSetup::Clear() {
  const int32_t result = kroNetConfigDelIfaddr(interface_);
  if (result >= 0) ClearRouterAndDns();
  return result;
}

int32_t InterfaceSetup::SetLease(const Lease& lease) {
  const NetworkSettings& settings = lease.settings;
  DeleteMulticastRoute();
  const int32_t result =
      kroNetConfigSetIfaddr(interface_, &lease.address, nullptr, &settings.netmask);
  if (result < 0 || address_only()) return result;

  if (settings.router != 0) kroNetConfigSetDefaultRoute(&settings.router, interface_);
  if ((parameters_.flags & KRO_NET_DHCP_FLAG_OWN_DNS) != 0) {
    SetDnsServers(parameters_.dnsServers[0], parameters_.dnsServers[1]);
  } else {
    SetDnsServers(settings.dns_servers[0], settings.dns_servers[1]);
  }
  AddMulticastRoute(lease.address);
  return 0;
}

int32_t InterfaceSetup::AddAddress(KroNetInAddr address, KroNetInAddr netmask) {
  const int32_t result = kroNetConfigAddIfaddr(interface_, &address, nullptr, &netmask);
  if (result >= 0) AddMulticastRoute(address);
  return result;
}

void InterfaceSetup::Undo() {
  DeleteMulticastRoute();
  kroNetConfigDelIfaddr(interface_);
  ClearRouterAndDns();
}

void InterfaceSetup::AddMulticastRoute(KroNetInAddr address) {
  if (multicast_address_ == 0 && kroNetConfigAddMRoute(&address) >= 0) multicast_address_ = address;
}

void InterfaceSetup::DeleteMulticastRoute() {
  if (multicast_address_ != 0) kroNetConfigDelMRoute(&multicast_address_);
  multicast_address_ = 0;
}

void InterfaceSetup::ClearRouterAndDns() {
  if (address_only()) return;
  kroNetConfigDelDefaultRoute();
  SetDnsServers(0, 0);
}

}  // namespace net::dhcp
