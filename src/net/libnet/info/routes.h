// The IPv4 route table, whose last rows are the ARP entries. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "platform/net/route.h"

constexpr uint8_t KRO_NET_AF_LINK = 18;

// An interface, or a neighbour on it.
struct KroNetSockaddrLink {
  uint8_t length;
  uint8_t family;
  uint16_t interfaceIndex;  // the kernel's
  uint8_t type;
  uint8_t nameLength;
  uint8_t addressLength;  // 0 for the interface itself
  uint8_t selectorLength;
  KroNetEtherAddr address;
  uint8_t reserved[42];
};

// `inet.family` tells which it is.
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
  int32_t mtu;                 // 0: that of the interface
};
static_assert(sizeof(KroNetRouteInfo) == 196);

// Asks for the default route alone, with room for one record.
constexpr int32_t KRO_NET_ROUTE_DEFAULT_ONLY = 0x1;

// Returns how many records it has filled in; without records, how many routes there are. `family`
// is KRO_NET_AF_INET.
int32_t kroNetGetRouteInfo(int32_t family, KroNetRouteInfo* records, int32_t count, int32_t flags);

// The routes of the interface with this name index, or of all with -1, in the main pool. Null if
// there is none or the pool has no room.
KroNetRouteInfo* kroNetAllocateAllRouteInfo(int32_t interface, int32_t* count);
int32_t kroNetFreeAllRouteInfo(KroNetRouteInfo* records);

namespace net {

// Owns what kroNetAllocateAllRouteInfo gives.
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
