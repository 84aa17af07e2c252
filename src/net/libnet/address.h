// IPv4 and Ethernet addresses, their text form, and network byte order. Results: net_error.h.
#pragma once

#include <bit>
#include <cstdint>

#include "platform/net/socket.h"

// An IPv4 address in network byte order.
using KroNetInAddr = uint32_t;
// An IPv4 address with a port.
using KroNetSockaddrIn = platform::SocketAddress;
// An address of any family. IPv4 is the only one here.
using KroNetSockaddr = KroNetSockaddrIn;

struct KroNetEtherAddr {
  uint8_t bytes[6];

  bool operator==(const KroNetEtherAddr&) const = default;
};

constexpr int32_t KRO_NET_AF_INET = platform::kInternet;
constexpr uint32_t KRO_NET_INET_ADDRSTRLEN = 16;
constexpr uint32_t KRO_NET_ETHER_ADDRSTRLEN = 18;

// Writes an IPv4 address as text, such as "10.0.0.1". Returns `text`; after a failure it returns
// null, and kroNetErrnoLoc gives the error number.
const char* kroNetInetNtop(int32_t family, const void* address, char* text, uint32_t size);

// Reads an IPv4 address that is written as four decimal numbers. Returns 1, or 0 if the text isn't
// such an address. White space may follow the address, and anything after it is ignored. `address`
// may be null.
int32_t kroNetInetPton(int32_t family, const char* text, void* address);
// Reads an IPv4 address like kroNetInetPton, but also accepts octal and hexadecimal numbers, and
// fewer than four of them: the last one then fills the remaining bytes.
int32_t kroNetInetPtonEx(int32_t family, const char* text, void* address);

// Reads a hardware address such as "02:00:00:00:00:01". Only the length of the text is checked. The
// socket layer must be started.
int32_t kroNetEtherStrton(const char* text, KroNetEtherAddr* address);
// Writes a hardware address as text. `size` must be at least KRO_NET_ETHER_ADDRSTRLEN, and the
// socket layer must be started.
int32_t kroNetEtherNtostr(const KroNetEtherAddr* address, char* text, uint32_t size);

static_assert(std::endian::native == std::endian::little);
constexpr uint16_t kroNetHtons(uint16_t value) { return __builtin_bswap16(value); }
constexpr uint32_t kroNetHtonl(uint32_t value) { return __builtin_bswap32(value); }
constexpr uint64_t kroNetHtonll(uint64_t value) { return __builtin_bswap64(value); }
constexpr uint16_t kroNetNtohs(uint16_t value) { return kroNetHtons(value); }
constexpr uint32_t kroNetNtohl(uint32_t value) { return kroNetHtonl(value); }
constexpr uint64_t kroNetNtohll(uint64_t value) { return kroNetHtonll(value); }

namespace net {

// The address a.b.c.d.
constexpr KroNetInAddr Ipv4(uint8_t a, uint8_t b, uint8_t c, uint8_t d) {
  return kroNetHtonl(uint32_t{a} << 24 | uint32_t{b} << 16 | uint32_t{c} << 8 | d);
}

}  // namespace net
