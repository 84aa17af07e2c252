#include "platform/net/route.h"

#include <arpa/inet.h>

#include <cstring>

#include "platform/net/interface_address_list.h"
#include "platform/net/netlink.h"

namespace platform {
namespace {

int32_t ReadRoutes(std::vector<Route>* routes) {
  return NetlinkRequest(RTM_GETROUTE, rtgenmsg{AF_INET})
      .Dump([=] { routes->clear(); },
            [=](const nlmsghdr& message) {
              const auto& header = NetlinkHeader<rtmsg>(message);
              if (header.rtm_table != RT_TABLE_MAIN || header.rtm_type != RTN_UNICAST) return;
              const auto number = NumberAttribute<rtmsg>;
              Route route = {.destination = number(message, RTA_DST),
                             .netmask = NetmaskOf(header.rtm_dst_len),
                             .gateway = number(message, RTA_GATEWAY),
                             .interface_index = static_cast<int32_t>(number(message, RTA_OIF)),
                             .flags = kRouteUp};
              if (route.gateway != 0) route.flags |= kRouteGateway;
              if (header.rtm_dst_len == 32) route.flags |= kRouteHost;
              if (header.rtm_protocol != RTPROT_KERNEL) route.flags |= kRouteStatic;
              routes->push_back(route);
            });
}

int32_t ReadNeighbors(std::vector<Route>* neighbors) {
  return NetlinkRequest(RTM_GETNEIGH, rtgenmsg{AF_INET})
      .Dump([=] { neighbors->clear(); },
            [=](const nlmsghdr& message) {
              const auto& header = NetlinkHeader<ndmsg>(message);
              constexpr uint16_t kNoAddress = NUD_INCOMPLETE | NUD_FAILED | NUD_NOARP;
              Route neighbor = {.destination = NumberAttribute<ndmsg>(message, NDA_DST),
                                .netmask = NetmaskOf(32),
                                .interface_index = header.ndm_ifindex,
                                .flags = kRouteUp | kRouteHost | kRouteNeighbor};
              const void* const address = FindAttribute(message, sizeof header, NDA_LLADDR,
                                                        sizeof neighbor.hardware_address);
              if ((header.ndm_state & kNoAddress) != 0 || address == nullptr) return;
              memcpy(neighbor.hardware_address, address, sizeof neighbor.hardware_address);
              if ((header.ndm_state & NUD_PERMANENT) != 0) neighbor.flags |= kRouteStatic;
              neighbors->push_back(neighbor);
            });
}

// Returns the index of the interface that has the address or, if `in_subnet`, whose subnet contains
// it. Returns 0 if there is none.
int32_t FindInterface(uint32_t address, bool in_subnet) {
  std::vector<ListedAddress> addresses;
  ListAddresses(&addresses);
  for (const auto& [index, own] : addresses) {
    const uint32_t mask = in_subnet ? own.netmask : NetmaskOf(32);
    if (((own.address ^ address) & mask) == 0) return index;
  }
  return 0;
}

// Adds or deletes a route, depending on `type`. `header` has what only that kind of request needs.
// Returns -kNoProcess if no interface has the route's gateway as its own address.
int32_t ChangeRoute(uint16_t type, const Route& route, rtmsg header, uint16_t flags) {
  header.rtm_family = AF_INET;
  header.rtm_table = RT_TABLE_MAIN;
  header.rtm_dst_len =
      PrefixLength((route.flags & kRouteHost) != 0 ? NetmaskOf(32) : route.netmask);
  int32_t interface_index = route.interface_index;
  const bool through_gateway = (route.flags & kRouteGateway) != 0;
  if (!through_gateway && interface_index == 0 && route.gateway != 0) {
    interface_index = FindInterface(route.gateway, false);
    if (interface_index == 0) return -kNoProcess;
  }

  NetlinkRequest request(type, header);
  request.Put(RTA_DST, route.destination);
  if (through_gateway && route.gateway != 0) request.Put(RTA_GATEWAY, route.gateway);
  if (interface_index != 0) request.Put(RTA_OIF, static_cast<uint32_t>(interface_index));
  return request.Change(flags);
}

NetlinkRequest NeighborRequest(uint16_t type, int32_t interface_index, uint32_t address) {
  ndmsg header = {};
  header.ndm_family = AF_INET;
  header.ndm_ifindex = interface_index;
  header.ndm_state = NUD_PERMANENT;
  NetlinkRequest request(type, header);
  request.Put(NDA_DST, address);
  return request;
}

}  // namespace

int32_t ListRoutes(std::vector<Route>* routes) {
  int32_t result = ReadRoutes(routes);
  if (result != 0) return result;
  std::vector<Route> neighbors;
  result = ReadNeighbors(&neighbors);
  routes->insert(routes->end(), neighbors.begin(), neighbors.end());
  return result;
}

int32_t AddRoute(const Route& route) {
  rtmsg header = {};
  header.rtm_protocol = RTPROT_STATIC;
  header.rtm_scope = (route.flags & kRouteGateway) != 0 ? RT_SCOPE_UNIVERSE : RT_SCOPE_LINK;
  header.rtm_type = RTN_UNICAST;
  // Without RTNH_F_ONLINK, Linux refuses a gateway outside the subnet.
  const bool interface_is_known = route.interface_index != 0;
  if ((route.flags & kRouteGateway) != 0 && interface_is_known) header.rtm_flags = RTNH_F_ONLINK;
  return ChangeRoute(RTM_NEWROUTE, route, header, NLM_F_CREATE | NLM_F_EXCL);
}

int32_t DeleteRoute(const Route& route) {
  if ((route.flags & kRouteNeighbor) != 0) {
    const int32_t result =
        route.interface_index != 0
            ? NeighborRequest(RTM_DELNEIGH, route.interface_index, route.destination).Change()
            : DeleteNeighbor(route.destination);
    return result == -kNoEntry ? -kNoProcess : result;
  }
  rtmsg header = {};
  header.rtm_scope = RT_SCOPE_NOWHERE;
  return ChangeRoute(RTM_DELROUTE, route, header, 0);
}

int32_t AddNeighbor(uint32_t address, const uint8_t (&hardware_address)[6]) {
  const int32_t interface_index = FindInterface(address, true);
  if (interface_index == 0) return -kNetworkUnreachable;
  NetlinkRequest request = NeighborRequest(RTM_NEWNEIGH, interface_index, address);
  request.Put(NDA_LLADDR, hardware_address, sizeof hardware_address);
  return request.Change(NLM_F_CREATE | NLM_F_REPLACE);
}

int32_t DeleteNeighbor(uint32_t address) {
  std::vector<Route> neighbors;
  int32_t result = ReadNeighbors(&neighbors);
  if (result != 0) return result;
  result = -kNoEntry;
  for (const Route& neighbor : neighbors) {
    if (neighbor.destination != address) continue;
    result = NeighborRequest(RTM_DELNEIGH, neighbor.interface_index, address).Change();
  }
  return result;
}

}  // namespace platform
