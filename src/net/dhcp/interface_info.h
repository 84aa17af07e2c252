// What the DHCP client and the server need to know about their interface.
#pragma once

#include <algorithm>
#include <cstdint>

#include "net/libnet/address.h"
#include "net/libnet/info/interfaces.h"
#include "net/libnet/net_error.h"

namespace net::dhcp {

struct InterfaceInfo {
  int32_t name_index = 0;
  int32_t kernel_index = 0;
  KroNetEtherAddr hardware_address = {};
};

// Reads this information about an interface. Returns 0, or a code of the socket layer.
inline int32_t dhcp_get_ifinfo(int32_t name_index, InterfaceInfo& info) {
  KroNetIfRecord record;
  const int32_t count = kroNetGetIfList(name_index, &record, 1);
  if (count <= 0) return count == 0 ? kNotPresent : count;
  info = {name_index, record.index};
  std::ranges::copy(record.hardware_address, info.hardware_address.bytes);
  return 0;
}

}  // namespace net::dhcp
