// The names of interfaces. Callers name an interface by its name index: its place in a fixed table
// (KroNetInterface). The kernel has an index of its own for each interface that exists. Results:
// net_error.h.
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

// Returns the interface's name, such as "eth0". For a number that isn't a name index it returns "",
// and the error number is 22 (kroNetErrnoLoc).
const char* kroNetGetIfName(int32_t interface);

// Returns the index that the kernel has given the interface, or net::kNotPresent if it isn't there.
int32_t kroNetGetNameToIndex(int32_t interface);

namespace net {

constexpr bool IsNameIndex(int32_t interface) {
  return interface >= 0 && interface < KRO_NET_IF_COUNT;
}

}  // namespace net
