// Callers name an interface by its place in a fixed table, its name index; the kernel has an index
// of its own for each one that is there. Results: net_error.h.
#pragma once

#include <cstdint>

enum KroNetInterface : int32_t {
  KRO_NET_IF_ALL = -1,
  KRO_NET_IF_LO0 = 0,
  KRO_NET_IF_ETH0 = 1,
  KRO_NET_IF_ETH1 = 2,
  KRO_NET_IF_DBG0 = 3,
  KRO_NET_IF_WLAN0 = 4,
  KRO_NET_IF_WLAN1 = 5,
  KRO_NET_IF_GBE0 = 6,
  KRO_NET_IF_BT0 = 7,
  KRO_NET_IF_PHONE0 = 8,
  KRO_NET_IF_PPPOE0 = 9,
};
constexpr int32_t KRO_NET_IF_COUNT = 10;

// "" and error number 22 for what is no name index.
const char* kroNetGetIfName(int32_t interface);

// The kernel's index; net::kNotPresent if the interface isn't there.
int32_t kroNetGetNameToIndex(int32_t interface);

namespace net {

constexpr bool IsNameIndex(int32_t interface) {
  return interface >= 0 && interface < KRO_NET_IF_COUNT;
}

}  // namespace net
