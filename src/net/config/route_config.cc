/*
 * Changes and reads IPv4 routes and the neighbour table. Calls that add or delete a given route
 * meet in set_route, which completes the route and runs the operation inside Change, so they
 * report kNoSocket or kRouteFailed. Flushing and the neighbour calls ask the platform directly:
 * flushing carries on after a failed deletion, and the neighbour calls must tell apart errors that
 * Change would merge.
 */
#include "net/config/route_config.h"

#include <algorithm>

#include "net/config/change.h"
#include "net/libnet/info/routes.h"
#include "net/libnet/interface_name.h"
#include "platform/net/network_interface.h"
#include "platform/net/route.h"
#include "platform/try_again.h"

namespace net::config {
namespace {

// Has two uses: as destination and netmask together it means the default route, and as gateway it
// means that none is given.
constexpr KroNetInAddr kAny = 0;
constexpr KroNetInAddr kOneHost = Ipv4(255, 255, 255, 255);
constexpr KroNetInAddr kMulticast = Ipv4(224, 0, 0, 0);
constexpr KroNetInAddr kMulticastNetmask = Ipv4(240, 0, 0, 0);

// `operation` is platform::AddRoute or platform::DeleteRoute.
int32_t set_route(int32_t (*operation)(const platform::Route&), const KroNetInAddr* destination,
                  const KroNetInAddr* gateway, const KroNetInAddr* netmask, uint32_t flags,
                  int32_t interface = KRO_NET_IF_ALL) {
  return Change(kRouteFailed, [=]() -> int32_t {
    // Tested inside the request, so a missing destination gives kRouteFailed, but kNoSocket still
    // comes first if the socket layer isn't started.
    if (destination == nullptr) return -platform::kInvalid;
    // Index 0 names no particular interface. A real index is looked up by name, and a failed
    // lookup ends the request before the routes are touched.
    const int32_t index =
        interface == KRO_NET_IF_ALL ? 0 : platform::GetInterfaceIndex(kroNetGetIfName(interface));
    if (index < 0) return index;
    const KroNetInAddr mask = netmask != nullptr ? *netmask : kOneHost;
    return operation({.destination = *destination & mask,
                      .netmask = mask,
                      .gateway = gateway != nullptr ? *gateway : kAny,
                      .interface_index = index,
                      .flags = flags});
  });
}

// Both flags are compared at once: the host flag must be set and the neighbour flag clear, so
// entries of the neighbour table don't count.
bool HasHostRoute(KroNetInAddr address) {
  return std::ranges::any_of(net::RouteList(KRO_NET_IF_ALL), [=](const KroNetRouteInfo& route) {
    return route.destination.inet.address == address &&
           (route.flags & (platform::kRouteHost | platform::kRouteNeighbor)) ==
               platform::kRouteHost;
  });
}

}  // namespace
}  // namespace net::config

using namespace net::config;

int32_t kroNetConfigAddRoute(const KroNetInAddr* destination, const KroNetInAddr* gateway,
                             const KroNetInAddr* netmask, int32_t host) {
  // For a host the caller's netmask is dropped, and set_route then uses 255.255.255.255.
  return set_route(platform::AddRoute, destination, gateway, host != 0 ? nullptr : netmask,
                   platform::kRouteGateway);
}

int32_t kroNetConfigDelRoute(const KroNetInAddr* destination, const KroNetInAddr* gateway,
                             const KroNetInAddr* netmask) {
  return set_route(platform::DeleteRoute, destination, gateway, netmask, platform::kRouteGateway);
}

int32_t kroNetConfigAddMRoute(const KroNetInAddr* address) {
  return set_route(platform::AddRoute, &kMulticast, address, &kMulticastNetmask, 0);
}

int32_t kroNetConfigDelMRoute(const KroNetInAddr* address) {
  // No interface has the address 0. For the platform, 0 stands for any address, so a caller that
  // never had an address would delete the route of another.
  if (address == nullptr || *address == kAny) return kRouteFailed;
  return set_route(platform::DeleteRoute, &kMulticast, address, &kMulticastNetmask, 0);
}

int32_t kroNetConfigSetDefaultRoute(const KroNetInAddr* gateway, int32_t interface) {
  // The deletion is part of each attempt, so a default route that another thread adds between the
  // two steps is removed by the next one. Its result is ignored, as there may be no old route.
  const auto replace = [=] {
    kroNetConfigDelDefaultRoute();
    return set_route(platform::AddRoute, &kAny, gateway, &kAny, platform::kRouteGateway, interface);
  };
  return platform::TryAgain(replace, [](int32_t result) { return result < 0; });
}

// The null gateway becomes 0, which the platform takes for any, so the route goes whatever its
// gateway is.
int32_t kroNetConfigDelDefaultRoute() { return kroNetConfigDelRoute(&kAny, nullptr, &kAny); }

int32_t kroNetConfigGetDefaultRoute(KroNetInAddr* gateway) {
  if (gateway == nullptr) return net::kInvalid;
  KroNetRouteInfo route;
  const int32_t count = kroNetGetRouteInfo(KRO_NET_AF_INET, &route, 1, KRO_NET_ROUTE_DEFAULT_ONLY);
  // A count of 0 means that there is no default route. Success is 1 here, not 0, so callers must
  // test for a negative result.
  if (count != 1) return count < 0 ? count : kNoDefaultRoute;
  *gateway = route.gateway.inet.address;
  return 1;
}

int32_t kroNetConfigFlushRoute(int32_t interface) {
  // For RouteList, -1 stands for all interfaces.
  if (!net::IsNameIndex(interface)) return kNoRouteList;
  const net::RouteList routes(interface);
  for (const KroNetRouteInfo& route : routes) {
    if ((route.flags & platform::kRouteGateway) != 0) continue;
    net::AskPlatform([&] {
      return platform::DeleteRoute({.destination = route.destination.inet.address,
                                    .netmask = route.netmask.inet.address,
                                    .interface_index = route.interfaceIndex,
                                    .flags = route.flags});
    });
  }
  // Tells only whether the interface had routes: a gateway route skipped above, or a deletion that
  // failed, still gives 0.
  return routes.empty() ? kNoRouteList : 0;
}

int32_t kroNetConfigAddArp(const KroNetEtherAddr* hardware_address, const KroNetInAddr* address) {
  if (!net::g_libnet_is_ok) return kNoSocket;
  if (hardware_address == nullptr || address == nullptr) return kArpFailed;
  const int32_t result =
      net::AskPlatform([=] { return platform::AddNeighbor(*address, hardware_address->bytes); });
  // This error means that no network in reach contains the address, so it gets a code of its own.
  if (result == net::ResultOfError(platform::kNetworkUnreachable)) return kArpNoInterface;
  return result < 0 ? kArpFailed : 0;
}

// The hardware address is ignored; the IP address alone selects the entry.
int32_t kroNetConfigDelArp(const KroNetEtherAddr*, const KroNetInAddr* address) {
  if (!net::g_libnet_is_ok) return kNoSocket;
  if (address == nullptr) return kArpFailed;
  const int32_t result = net::AskPlatform([=] { return platform::DeleteNeighbor(*address); });
  // A missing entry counts as deleted, unless a host route leads to the address: then it is known,
  // but not as a neighbour.
  if (result == net::kNoEntry) return HasHostRoute(*address) ? kArpNotNeighbor : 0;
  return result < 0 ? kArpFailed : 0;
}
