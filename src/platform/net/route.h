// IPv4 routes, and the hardware addresses of neighbours (ARP), in one table as the coprocessor has
// them. Addresses are in network order. Changes need a network of one's own: network_interface.h.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/errors.h"

namespace platform {

enum RouteFlag : uint32_t {
  kRouteUp = 0x1,
  kRouteGateway = 0x2,
  kRouteHost = 0x4,
  kRouteNeighbor = 0x400,  // a neighbour's entry: `hardware_address` counts in place of `gateway`
  kRouteStatic = 0x800,    // made by somebody, not learnt or derived from an interface's address
};

struct Route {
  uint32_t destination = 0;
  uint32_t netmask = 0;
  uint32_t gateway = 0;
  int32_t interface_index = 0;
  uint32_t flags = 0;
  uint8_t hardware_address[6] = {};
};

// Fills `routes` with the whole table: routes, then neighbours whose address is known.
int32_t ListRoutes(std::vector<Route>* routes);

// With kRouteGateway the packets go to `gateway`. Without it they go straight to the interface: the
// one of `interface_index`, or if that is 0 the one whose own address is `gateway`; -kNoProcess if
// there is none. -kExists for a destination that has such a route already.
int32_t AddRoute(const Route& route);
// Deletes a route that agrees in destination and netmask, and in gateway and interface as far as
// they are given. A neighbour's entry goes too. -kNoProcess if there is none.
int32_t DeleteRoute(const Route& route);

// Neighbours by hand: a permanent entry on the interface whose subnet holds the address;
// -kNetworkUnreachable if there is none. Replaces what was known.
int32_t AddNeighbor(uint32_t address, const uint8_t (&hardware_address)[6]);
// -kNoEntry if the address has no entry.
int32_t DeleteNeighbor(uint32_t address);

}  // namespace platform
