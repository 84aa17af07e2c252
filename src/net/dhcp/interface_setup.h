// Sets and removes what the DHCP client configures for an interface: its addresses, the default
// route, the multicast route and the DNS servers. Results: those of net/config. Only an address
// that can't be set or removed counts as a failure.
#pragma once

#include <cstdint>

#include "net/dhcp/dhcp_client.h"
#include "net/dhcp/lease.h"

namespace net::dhcp {

class InterfaceSetup {
 public:
  // `parameters` must outlive this object.
  InterfaceSetup(int32_t interface, const KroNetDhcpParam& parameters)
      : interface_(interface), parameters_(parameters) {}

  // Removes all addresses of the interface. If that succeeds, it also removes the default route and
  // the DNS servers, unless the flag KRO_NET_DHCP_FLAG_ADDRESS_ONLY is set.
  int32_t Clear();

  // Replaces all addresses of the interface with the lease's address. Unless the flag
  // KRO_NET_DHCP_FLAG_ADDRESS_ONLY is set, it also sets the default route, the multicast route and
  // the DNS servers. The DNS servers are the lease's, or with KRO_NET_DHCP_FLAG_OWN_DNS those of
  // KroNetDhcpParam.
  int32_t SetLease(const Lease& lease);
  // Adds an address to those that the interface has.
  int32_t AddAddress(KroNetInAddr address, KroNetInAddr netmask);
  // Removes what SetLease and AddAddress have set, even if the interface has disappeared.
  void Undo();

 private:
  bool address_only() const { return (parameters_.flags & KRO_NET_DHCP_FLAG_ADDRESS_ONLY) != 0; }
  void AddMulticastRoute(KroNetInAddr address);
  void DeleteMulticastRoute();
  void ClearRouterAndDns();

  const int32_t interface_;
  const KroNetDhcpParam& parameters_;
  // The address that the multicast route was added for; 0 if there is none. The route is deleted by
  // this address, so the route of another interface is never deleted.
  KroNetInAddr multicast_address_ = 0;
};

}  // namespace net::dhcp
