/*
 * Turns the platform's routes into the records that callers get. Both readers fetch the whole
 * table through libnet_get_route_info, drop the rows that aren't wanted and convert the rest with
 * RecordOf. kroNetGetRouteInfo writes into the caller's array, while kroNetAllocateAllRouteInfo
 * takes an array from the main pool, which has to go back through kroNetFreeAllRouteInfo.
 */
#include "net/libnet/info/routes.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "base/text.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"
#include "platform/net/network_interface.h"

namespace net {
namespace {

using platform::Route;

// A destination of 0 isn't enough: the route must also lead through a gateway.
bool IsDefault(const Route& route) {
  return (route.flags & platform::kRouteGateway) != 0 && route.destination == 0;
}

KroNetSockaddrLink LinkAddressOf(const Route& route) {
  KroNetSockaddrLink link = {};
  link.length = sizeof link;
  link.family = KRO_NET_AF_LINK;
  link.interfaceIndex = static_cast<uint16_t>(route.interface_index);
  // Without this flag the type, the address length and the address stay 0, which describes the
  // interface itself.
  if ((route.flags & platform::kRouteNeighbor) != 0) {
    constexpr uint8_t kEthernet = 6;
    link.type = kEthernet;
    link.addressLength = sizeof link.address;
    std::ranges::copy(route.hardware_address, link.address.bytes);
  }
  return link;
}

KroNetRouteInfo RecordOf(const Route& route) {
  KroNetRouteInfo record = {};
  base::CopyTerminated(record.interfaceName, platform::GetInterfaceName(route.interface_index));
  record.destination.inet = {.address = route.destination};
  record.netmask.inet = {.address = route.netmask};
  if ((route.flags & platform::kRouteGateway) != 0) {
    record.gateway.inet = {.address = route.gateway};
  } else {
    record.gateway.link = LinkAddressOf(route);
  }
  record.interfaceIndex = route.interface_index;
  record.flags = route.flags;
  return record;
}

int32_t libnet_get_route_info(int32_t interface, std::vector<Route>* routes) {
  const int32_t result = FromPlatform(platform::ListRoutes(routes));
  if (result < 0 || interface == KRO_NET_IF_ALL) return result;
  const int32_t index = kroNetGetNameToIndex(interface);
  if (index < 0) return index;
  std::erase_if(*routes, [=](const Route& route) { return route.interface_index != index; });
  return 0;
}

}  // namespace
}  // namespace net

int32_t kroNetGetRouteInfo(int32_t family, KroNetRouteInfo* records, int32_t count, int32_t flags) {
  return net::Locked([&] {
    const bool default_only = (flags & KRO_NET_ROUTE_DEFAULT_ONLY) != 0;
    if (family != KRO_NET_AF_INET || count < 0) return net::kInvalid;
    if (default_only && (records == nullptr || count != 1)) return net::kInvalid;

    std::vector<platform::Route> routes;
    const int32_t result = net::libnet_get_route_info(KRO_NET_IF_ALL, &routes);
    if (result < 0) return result;
    if (default_only) std::erase_if(routes, std::not_fn(net::IsDefault));
    if (records != nullptr) {
      // The return value is the size after this cut: with 12 rows and a `count` of 5 it is 5,
      // while a null `records` skips the cut and gives 12.
      routes.resize(std::min<size_t>(routes.size(), count));
      std::ranges::transform(routes, records, net::RecordOf);
    }
    return static_cast<int32_t>(routes.size());
  });
}

// The result code is dropped, so null stands for an empty list and for every failure alike.
// `*count` is set only together with records; RouteList therefore sets its own count to 0 before
// it calls this.
KroNetRouteInfo* kroNetAllocateAllRouteInfo(int32_t interface, int32_t* count) {
  KroNetRouteInfo* records = nullptr;
  net::Locked([&] {
    if (count == nullptr) return net::kInvalid;
    std::vector<platform::Route> routes;
    const int32_t result = net::libnet_get_route_info(interface, &routes);
    if (result < 0 || routes.empty()) return result;
    // release() hands the array over to the caller; otherwise it would be freed at the end of this
    // statement.
    records =
        net::MakeArrayInPool<KroNetRouteInfo>(net::libnet_pool_get_main(), routes.size()).release();
    if (records == nullptr) return net::kPoolExhausted;
    std::ranges::transform(routes, records, net::RecordOf);
    *count = static_cast<int32_t>(routes.size());
    return 0;
  });
  return records;
}

int32_t kroNetFreeAllRouteInfo(KroNetRouteInfo* records) {
  return net::Locked([&] {
    net::libnet_pool_get_main().Free(records);
    return 0;
  });
}
