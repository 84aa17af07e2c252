#include <bit>
#include <cstdio>
#include <string>
#include <utility>

#include "net/libnet/info/printout.h"
#include "net/libnet/info/routes.h"

namespace net {
namespace {

// Prints only those bytes of the address that the prefix covers at least in part: "10.1/16". A
// prefix of 0 means that there is none.
std::string print_sin(KroNetInAddr address, int prefix) {
  if (prefix == 0) return address == 0 ? "default" : AddressText(address);
  std::string text = AddressText(address);
  for (int covered = 24; covered >= prefix; covered -= 8) text.erase(text.rfind('.'));
  return text + "/" + std::to_string(prefix);
}

std::string print_sdl(const KroNetSockaddrLink& link) {
  if (link.addressLength == 0) return "link#" + std::to_string(link.interfaceIndex);
  return AddressText(link.address);
}

std::string print_sa(const KroNetRouteAddress& address, int prefix = 0) {
  return address.inet.family == KRO_NET_AF_LINK ? print_sdl(address.link)
                                                : print_sin(address.inet.address, prefix);
}

std::string print_flags(uint32_t flags) {
  constexpr std::pair<uint32_t, char> kLetters[] = {
      {0x1, 'U'},      {0x2, 'G'},      {0x4, 'H'},      {0x8, 'R'},        {0x10, 'D'},
      {0x20, 'M'},     {0x40, 'D'},     {0x200, 'X'},    {0x400, 'L'},      {0x800, 'S'},
      {0x1000, 'B'},   {0x4000, '2'},   {0x8000, '1'},   {0x40000, '3'},    {0x100000, 'P'},
      {0x200000, 'l'}, {0x400000, 'b'}, {0x800000, 'm'}, {0x10000000, 's'}, {0x40000000, 'r'},
  };
  std::string letters;
  for (const auto& [flag, letter] : kLetters) {
    if ((flags & flag) != 0) letters += letter;
  }
  return letters;
}

}  // namespace

int32_t libnet_show_route(Pool& scratch, Printout& out) {
  const RouteList routes(KRO_NET_IF_ALL);
  if (routes.empty()) {
    out.Add("No routing table\n");
    return 0;
  }
  constexpr size_t kLineSize = 128;
  const auto line = MakeArrayInPool<char>(scratch, kLineSize);
  if (!line) {
    out.Add("No routing table memory\n");
    return 0;
  }

  const auto add_row = [&](const std::string& destination, const std::string& gateway,
                           const std::string& flags, const char* interface) {
    snprintf(line.get(), kLineSize, "%-20s%-20s%-8s%s", destination.c_str(), gateway.c_str(),
             flags.c_str(), interface);
    out.Add("%s\n", line.get());
  };
  add_row("Destination", "Gateway", "Flags", "I/F");
  for (const KroNetRouteInfo& route : routes) {
    add_row(print_sa(route.destination, std::popcount(route.netmask.inet.address)),
            print_sa(route.gateway), print_flags(route.flags), route.interfaceName);
  }
  return 0;
}

}  // namespace net
