// What a unit of the client changes in the system, and how it takes that back: the addresses of its
// interface, the multicast route, the default route and the DNS servers. Results: those of
// net/config. Only an address that cannot be set is a failure.
#pragma once

#include <cstdint>

#include "net/dhcp/dhcp_client.h"
#include "net/dhcp/lease.h"

namespace net::dhcp {

class InterfaceSetup {
 public:
  // `parameters` outlive it.
  InterfaceSetup(int32_t interface, const KroNetDhcpParam& parameters)
      : interface_(interface), parameters_(parameters) {}

  // Leaves the interface without address, and the system without default route and DNS servers.
  // After a failure the two are as they were.
  int32_t Clear();

  // In place of all addresses that the interface has.
  int32_t SetLease(const Lease& lease);
  // Beside them.
  int32_t AddAddress(KroNetInAddr address, KroNetInAddr netmask);
  // Clears what the two have set, even if the interface is gone.
  void Undo();

 private:
  bool address_only() const { return (parameters_.flags & KRO_NET_DHCP_FLAG_ADDRESS_ONLY) != 0; }
  void AddMulticastRoute(KroNetInAddr address);
  void DeleteMulticastRoute();
  void ClearRouterAndDns();

  const int32_t interface_;
  const KroNetDhcpParam& parameters_;
  // The multicast route is named by an address of this interface, so another's is never deleted.
  KroNetInAddr multicast_address_ = 0;
};

}  // namespace net::dhcp
