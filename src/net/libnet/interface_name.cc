#include "net/libnet/interface_name.h"

#include "net/libnet/guard.h"
#include "platform/net/network_interface.h"

namespace {

constexpr const char* g_ifname[KRO_NET_IF_COUNT] = {"lo0",   "eth0", "eth1", "dbg0",   "wlan0",
                                                    "wlan1", "gbe0", "bt0",  "phone0", "pppoe0"};

}  // namespace

const char* kroNetGetIfName(int32_t interface) {
  if (net::IsNameIndex(interface)) return g_ifname[interface];
  net::libnet_make_errno(net::kInvalid);
  return "";
}

int32_t kroNetGetNameToIndex(int32_t interface) {
  return net::Guarded([=] {
    if (interface == KRO_NET_IF_ALL) return net::kInvalid;
    const int32_t index = platform::GetInterfaceIndex(kroNetGetIfName(interface));
    return index == -platform::kNotConfigured ? net::kNotPresent : index;
  });
}
