#include "net/libnet/info/sysctl.h"

#include <algorithm>
#include <span>

#include "base/byte_writer.h"
#include "net/libnet/guard.h"
#include "net/libnet/info/routes.h"

namespace {

constexpr int32_t kRouteTable[] = {4, 17, 0, 2, 5, 0};
constexpr size_t kHeaderSize = 92;

void WriteAddresses(const KroNetRouteInfo& route, base::ByteWriter& out) {
  for (const KroNetRouteAddress* address : {&route.destination, &route.gateway, &route.netmask}) {
    const size_t size = std::clamp<size_t>((address->inet.length + 3) & ~3, 4, sizeof *address);
    out.Block({reinterpret_cast<const uint8_t*>(address), size});
  }
}

void WriteRoute(const KroNetRouteInfo& route, base::ByteWriter& out) {
  base::ByteWriter addresses;
  WriteAddresses(route, addresses);
  out.Little<uint16_t>(kHeaderSize + addresses.size());
  out.Zeros(2);
  out.Little<uint32_t>(route.interfaceIndex);
  out.Little<uint32_t>(route.flags);
  out.Little<uint32_t>(7);
  out.Zeros(40 - 16);
  out.Little<uint32_t>(route.mtu);
  out.Zeros(kHeaderSize - 44);
  WriteAddresses(route, out);
}

}  // namespace

int32_t kroNetSysctl(const int32_t* name, uint32_t name_length, void* value, size_t* size,
                     const void* new_value, size_t) {
  return net::Guarded([=] {
    if (name == nullptr || size == nullptr) return net::ResultOfError(platform::kBadAddress);
    if (!std::ranges::equal(std::span(name, name_length), kRouteTable)) {
      return net::ResultOfError(platform::kNoEntry);
    }
    if (new_value != nullptr) return net::ResultOfError(platform::kNotPermitted);
    base::ByteWriter out(std::span(static_cast<uint8_t*>(value), value != nullptr ? *size : 0));
    for (const KroNetRouteInfo& route : net::RouteList(-1)) WriteRoute(route, out);
    *size = out.size();
    return value == nullptr || out.ok() ? 0 : net::kNoMemory;
  });
}
