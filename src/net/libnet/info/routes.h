// The IPv4 route table. Its last rows are the neighbours whose hardware addresses are known (ARP).
// Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "platform/net/route.h"

constexpr uint8_t KRO_NET_AF_LINK = 18;

// The link address of an interface, or of a neighbour on it.
struct KroNetSockaddrLink {
  uint8_t length;
  uint8_t family;
  uint16_t interfaceIndex;  // the kernel's
  uint8_t type;
  uint8_t nameLength;
  uint8_t addressLength;  // 6 for a neighbour, 0 for the interface itself
  uint8_t selectorLength;
  KroNetEtherAddr address;
  uint8_t reserved[42];
};

// An IPv4 address or a link address. `inet.family` shows which of them it is.
union KroNetRouteAddress {
  KroNetRouteAddress() : link{} {}

  KroNetSockaddrIn inet;
  KroNetSockaddrLink link;
};

struct KroNetRouteInfo {
  char interfaceName[16];
  KroNetRouteAddress destination;
  KroNetRouteAddress netmask;
  KroNetRouteAddress gateway;  // a link address unless `flags` has platform::kRouteGateway
  int32_t interfaceIndex;      // the kernel's
  uint32_t flags;              // platform::RouteFlag
  int32_t mtu;                 // 0 means that the interface's MTU applies
};
static_assert(sizeof(KroNetRouteInfo) == 196);

// A flag of kroNetGetRouteInfo: the caller wants only the default route, and has room for one
// record.
constexpr int32_t KRO_NET_ROUTE_DEFAULT_ONLY = 0x1;

// Fills in up to `count` records of the route table and returns how many. If `records` is null, it
// returns how many rows the table has. `family` is KRO_NET_AF_INET.
int32_t kroNetGetRouteInfo(int32_t family, KroNetRouteInfo* records, int32_t count, int32_t flags);

// Returns the routes of one interface, or those of all interfaces if `interface` is -1. `interface`
// is a name index. The records stay in the main pool until kroNetFreeAllRouteInfo frees them.
// Returns null if there is no route or the pool has no room.
KroNetRouteInfo* kroNetAllocateAllRouteInfo(int32_t interface, int32_t* count);
// Frees what kroNetAllocateAllRouteInfo has returned. `records` may be null.
int32_t kroNetFreeAllRouteInfo(KroNetRouteInfo* records);

namespace net {

// The routes of one interface, or of all interfaces if `interface` is -1, for a range-based loop.
class RouteList {
 public:
  explicit RouteList(int32_t interface)
      : records_(kroNetAllocateAllRouteInfo(interface, &count_)) {}
  ~RouteList() { kroNetFreeAllRouteInfo(records_); }
  RouteList(const RouteList&) = delete;
  RouteList& operator=(const RouteList&) = delete;

  bool empty() const { return count_ == 0; }
  const KroNetRouteInfo* begin() const { return records_; }
  const KroNetRouteInfo* end() const { return records_ + count_; }

 private:
  int32_t count_ = 0;
  KroNetRouteInfo* const records_;
};

}  // namespace net
