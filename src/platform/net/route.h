// IPv4 routes and the hardware addresses of neighbours (ARP). The coprocessor has both in one
// table. Addresses are in network order. Changes are possible only in a network that belongs to the
// process (network_interface.h).
#pragma once

#include <cstdint>
#include <vector>

#include "platform/errors.h"

namespace platform {

enum RouteFlag : uint32_t {
  kRouteUp = 0x1,
  kRouteGateway = 0x2,
  kRouteHost = 0x4,
  kRouteNeighbor = 0x400,  // a neighbour's entry: `hardware_address` is used, not `gateway`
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

// Fills `routes` with the whole table: first the routes, then the neighbours whose hardware address
// is known.
int32_t ListRoutes(std::vector<Route>* routes);

// Adds a route. If its flags have kRouteGateway, packets go to the address `gateway`, which may be
// outside the console's subnet if `interface_index` is the interface that leads to it. Without the
// flag, they go straight out of an interface: that of `interface_index` or, if this is 0, the one
// whose own address is `gateway`. Returns -kNoProcess if no interface has that address, and
// -kExists if the destination has such a route already.
int32_t AddRoute(const Route& route);
// Deletes the route with this destination and netmask. Gateway and interface are compared only if
// they aren't 0. If the flags have kRouteNeighbor, it deletes a neighbour's entry instead. Returns
// -kNoProcess if there is no such route or entry.
int32_t DeleteRoute(const Route& route);

// Sets the hardware address of a neighbour permanently, in place of one that ARP has found. The
// entry belongs to the interface whose subnet contains `address`. Returns -kNetworkUnreachable if
// there is no such interface.
int32_t AddNeighbor(uint32_t address, const uint8_t (&hardware_address)[6]);
// Forgets the hardware address of a neighbour. Returns -kNoEntry if none is known.
int32_t DeleteNeighbor(uint32_t address);

}  // namespace platform
