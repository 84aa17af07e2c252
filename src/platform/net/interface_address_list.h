// The IPv4 addresses of all interfaces. Only the files of this folder use it.
#pragma once

#include <vector>

#include "platform/net/network_interface.h"

namespace platform {

struct ListedAddress {
  int32_t interface_index;
  InterfaceAddress address;
};

// Fills `addresses`, interface by interface. The oldest address of an interface comes first.
int32_t ListAddresses(std::vector<ListedAddress>* addresses);

// Returns the netmask, in network order, that begins with `prefix_length` set bits.
uint32_t NetmaskOf(uint32_t prefix_length);
// Returns how many bits are set in a netmask.
uint8_t PrefixLength(uint32_t netmask);

}  // namespace platform
