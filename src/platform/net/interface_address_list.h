// The IPv4 addresses of all interfaces. Only the files of this folder use it.
#pragma once

#include <vector>

#include "platform/net/network_interface.h"

namespace platform {

struct ListedAddress {
  int32_t interface_index;
  InterfaceAddress address;
};

// In the order of the interfaces, and of each one's addresses the oldest first.
int32_t ListAddresses(std::vector<ListedAddress>* addresses);

// Netmasks in network order, and their lengths.
uint32_t NetmaskOf(uint32_t prefix_length);
uint8_t PrefixLength(uint32_t netmask);

}  // namespace platform
