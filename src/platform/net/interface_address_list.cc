#include "platform/net/interface_address_list.h"

#include <arpa/inet.h>

#include <bit>

#include "platform/net/netlink.h"

namespace platform {

int32_t ListAddresses(std::vector<ListedAddress>* addresses) {
  return NetlinkRequest(RTM_GETADDR, rtgenmsg{AF_INET})
      .Dump([=] { addresses->clear(); },
            [=](const nlmsghdr& message) {
              const auto& header = NetlinkHeader<ifaddrmsg>(message);
              const auto number = NumberAttribute<ifaddrmsg>;
              const uint32_t local = number(message, IFA_LOCAL);
              const uint32_t peer = number(message, IFA_ADDRESS);
              addresses->push_back({static_cast<int32_t>(header.ifa_index),
                                    {.address = local,
                                     .peer = peer == local ? 0 : peer,
                                     .broadcast = number(message, IFA_BROADCAST),
                                     .netmask = NetmaskOf(header.ifa_prefixlen)}});
            });
}

uint32_t NetmaskOf(uint32_t prefix_length) {
  return prefix_length == 0 ? 0 : htonl(~uint32_t{0} << (32 - prefix_length));
}

uint8_t PrefixLength(uint32_t netmask) { return static_cast<uint8_t>(std::popcount(netmask)); }

}  // namespace platform
