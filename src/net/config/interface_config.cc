/*
 * Changes interfaces through the platform and reads their addresses. The single changes run inside
 * Change, which folds the platform's errors into one code for each kind of change. Replacing an
 * address means deleting and then adding, so for a moment the interface has none. The two calls at
 * the end combine these steps with the default route to set up or end a connection.
 */
#include "net/config/interface_config.h"

#include <algorithm>
#include <iterator>

#include "net/config/change.h"
#include "net/config/route_config.h"
#include "platform/net/network_interface.h"

namespace net::config {
namespace {

KroNetInAddr OrZero(const KroNetInAddr* address) { return address != nullptr ? *address : 0; }

// Returns true if this is the interface's only address. Setting it again would remove it for a
// moment, together with the routes that depend on it.
bool HasAlready(int32_t interface, KroNetInAddr address, KroNetInAddr netmask) {
  KroNetIfaddr own[2] = {};
  if (address == 0 || kroNetConfigGetIfaddr(interface, own, std::size(own)) < 0) return false;
  if (netmask == 0) netmask = platform::NetmaskOfClass(address);
  return own[0].address == address && own[0].netmask == netmask && own[1].address == 0;
}

}  // namespace
}  // namespace net::config

using namespace net::config;

int32_t kroNetConfigUpInterface(int32_t interface) {
  return Change(kUpFailed,
                [=] { return platform::SetInterfaceUp(kroNetGetIfName(interface), true); });
}

int32_t kroNetConfigDownInterface(int32_t interface) {
  // The result is ignored: an interface without routes gives kNoRouteList, which mustn't keep it
  // from going down.
  kroNetConfigFlushRoute(interface);
  return Change(kDownFailed,
                [=] { return platform::SetInterfaceUp(kroNetGetIfName(interface), false); });
}

int32_t kroNetConfigCleanUpAllInterfaces() { return 0; }

int32_t kroNetConfigSetIfmtu(int32_t interface, int32_t mtu) {
  return Change(kSetMtuFailed,
                [=] { return platform::SetInterfaceMtu(kroNetGetIfName(interface), mtu); });
}

int32_t kroNetConfigGetIfaddr(int32_t interface, KroNetIfaddr* entries, int32_t count) {
  if (!net::IsNameIndex(interface) || (entries == nullptr && count > 0)) return net::kInvalid;
  KroNetIfRecord record = {};
  const int32_t result = kroNetGetIfList(interface, &record, 1);
  if (result < 0) return result;
  // A count of -1 copies nothing, and one larger than the record's array is cut to its size, so
  // further entries of the caller stay untouched.
  std::copy_n(record.addresses, std::clamp<int32_t>(count, 0, std::size(record.addresses)),
              entries);
  return 0;
}

int32_t kroNetConfigSetIfaddr(int32_t interface, const KroNetInAddr* address,
                              const KroNetInAddr* broadcast, const KroNetInAddr* netmask) {
  // HasAlready doesn't compare broadcast addresses, so the shortcut is taken only if none is
  // given.
  if (broadcast == nullptr && HasAlready(interface, OrZero(address), OrZero(netmask))) return 0;
  kroNetConfigDelIfaddr(interface);
  return kroNetConfigAddIfaddr(interface, address, broadcast, netmask);
}

int32_t kroNetConfigAddIfaddr(int32_t interface, const KroNetInAddr* address,
                              const KroNetInAddr* broadcast, const KroNetInAddr* netmask) {
  return Change(kSetAddressFailed, [=] {
    const char* const name = kroNetGetIfName(interface);
    KroNetIfaddr entry = {.address = OrZero(address), .netmask = OrZero(netmask)};
    if (broadcast != nullptr) {
      KroNetIfRecord record;
      if (const int32_t result = platform::GetInterface(name, &record); result < 0) return result;
      // The caller has one pointer for two meanings, and only the interface's flags tell which
      // field it belongs in.
      const bool has_peer = (record.flags & platform::kPointToPointFlag) != 0;
      (has_peer ? entry.peer : entry.broadcast) = *broadcast;
    }
    return platform::AddInterfaceAddress(name, entry);
  });
}

int32_t kroNetConfigDelIfaddr(int32_t interface) {
  return Change(kDeleteAddressFailed, [=] {
    const char* const name = kroNetGetIfName(interface);
    int32_t result = platform::DeleteInterfaceAddress(name);
    // Each call deletes one address. With a single address, the second call reports that none is
    // available, which counts as success below, as it does if there was none at all.
    if (result == 0) result = platform::DeleteInterfaceAddress(name);
    return result == -platform::kAddressNotAvailable ? 0 : result;
  });
}

int32_t ___kro_net_ctl_up(int32_t interface, KroNetInAddr address, KroNetInAddr netmask,
                          KroNetInAddr gateway) {
  int32_t result = kroNetConfigUpInterface(interface);
  if (result == 0) result = kroNetConfigSetIfaddr(interface, &address, nullptr, &netmask);
  // A failure here leaves the interface up and with its address; nothing is undone.
  if (result == 0 && gateway != 0) result = kroNetConfigSetDefaultRoute(&gateway, interface);
  return result;
}

int32_t ___kro_net_ctl_down(int32_t interface) {
  // Bringing the interface down keeps its addresses, so they are deleted separately.
  kroNetConfigDelIfaddr(interface);
  kroNetConfigDownInterface(interface);
  return 0;
}
