// The link of a connection: its interface, and the cable or the access point that it is connected
// to.

#include <bit>

#include "net/config/ether_control.h"
#include "net/config/interface_config.h"
#include "net/config/wlan_control.h"
#include "net/netctl/context.h"
#include "net/netctl/settings.h"
#include "platform/net/interface_events.h"

namespace net::ctl {
namespace {

// The drivers' link events.
constexpr uint64_t kCableEvents = 0x0f;
constexpr uint64_t kWifiDropped = 0x01;
constexpr uint64_t kWifiLost = platform::kStationLinkLost | 0x08;

constexpr std::chrono::seconds kLongSilence(10);

int32_t TakeWifiEvents(InterfaceWatch& interfaces) {
  const uint64_t events = interfaces.Take(KRO_NET_IF_WLAN0, kWifiLost | kWifiDropped);
  if (events == 0) return 0;
  return (events & kWifiLost) != 0 ? KRO_NET_CTL_ERROR_WIFI_LINK_LOST
                                   : KRO_NET_CTL_ERROR_WIFI_DROPPED;
}

int32_t TakeCableEvents(InterfaceWatch& interfaces) {
  const uint64_t events = interfaces.Take(KRO_NET_IF_ETH0, kCableEvents);
  if (events == 0) return 0;
  uint32_t mode = 0;
  if (kroNetConfigEtherGetLinkMode(KRO_NET_IF_ETH0, &mode) < 0) {
    interfaces.PutBack(KRO_NET_IF_ETH0, events);  // no other event would report this change
    return 0;
  }
  return (mode & KRO_NET_ETHER_LINK_PRESENT) != 0 ? KRO_NET_CTL_ERROR_ETHERNET_REPLUGGED
                                                  : KRO_NET_CTL_ERROR_ETHERNET_UNPLUGGED;
}

// Returns whether the cable is plugged in now. The link can be seen a moment before its event
// arrives, and that event would then end the new connection. This function therefore asks for a
// plug event, which replaces all earlier link events.
bool IsPluggedIn(InterfaceWatch& interfaces) {
  kroNetConfigEtherPostPlugInOutEvent(KRO_NET_IF_ETH0);
  interfaces.Collect();
  // Even if that call has failed, the link has to be checked.
  interfaces.PutBack(KRO_NET_IF_ETH0, platform::kEthernetLinkEvent);
  return TakeCableEvents(interfaces) == KRO_NET_CTL_ERROR_ETHERNET_REPLUGGED;
}

int32_t WaitForCable(KroNetCtlContext& context) {
  for (;;) {
    // A cable that was plugged in all along causes no event by itself, so this asks for one. If
    // nothing happens for ten seconds, the loop asks again: a call may have failed, and then no
    // event would follow.
    const int32_t result = kroNetConfigEtherPostPlugInOutEvent(KRO_NET_IF_ETH0);
    if (result < 0) return result;
    while (const int32_t event = _kro_net_ctl_wait_event(context, platform::After(kLongSilence))) {
      if (!IsCableEvent(event)) return event;
      if (IsPluggedIn(context.interfaces())) return 0;
      kroNetConfigUpInterface(KRO_NET_IF_ETH0);  // somebody else may have brought it down
    }
  }
}

// With PPPoE the MTU of the settings is that of the session, not of the interface.
int32_t InterfaceMtu(const KroNetCtlConnectConf& conf) {
  return conf.ip_method == KRO_NET_CTL_IP_PPPOE || conf.mtu == 0 ? kLargestMtu : conf.mtu;
}

KroNetEtherAddr _kro_net_ctl_get_ether_addr(int32_t interface) {
  KroNetIfRecord record = {};
  kroNetGetIfList(interface, &record, 1);
  return std::bit_cast<KroNetEtherAddr>(record.hardware_address);
}

// An earlier process may have used the cable, and left its address there. If the cable has been
// unplugged since, packets for the same network would still go out on it. Addresses of wlan0 are
// never removed like this, because the host may use that interface itself.
void RemoveAddressWithoutCable() {
  KroNetIfRecord record = {};
  kroNetGetIfList(KRO_NET_IF_ETH0, &record, 1);
  if (!platform::HasLink(record)) kroNetConfigDelIfaddr(KRO_NET_IF_ETH0);
}

}  // namespace

int32_t _kro_net_ctl_connect(KroNetCtlContext& context) {
  if (!context.enabled()) return KRO_NET_CTL_ERROR_NETWORK_DISABLED;
  const Connection before = context.connection();
  const bool wifi = before.conf.device == KRO_NET_CTL_DEVICE_WIFI;
  const int32_t interface = wifi ? KRO_NET_IF_WLAN0 : KRO_NET_IF_ETH0;
  if (before.interface == kNoInterface) {
    if (wifi) RemoveAddressWithoutCable();
    context.Update([&](Connection& connection) { connection.interface = interface; });
    if (const int32_t result = context.interfaces().BringUp(interface)) return result;
  }
  kroNetConfigSetIfmtu(interface, InterfaceMtu(before.conf));

  if (const int32_t result = wifi ? JoinAccessPoint(context) : WaitForCable(context)) return result;
  const KroNetEtherAddr ether_addr = _kro_net_ctl_get_ether_addr(interface);
  context.Update([&](Connection& connection) {
    connection.link_up = true;
    connection.ether_addr = ether_addr;
  });
  return 0;
}

void LeaveLink(KroNetCtlContext& context) {
  context.Update([](Connection& connection) { connection.link_up = false; });
  if (context.connection().interface == KRO_NET_IF_WLAN0) {
    kroNetConfigWlanInfraLeave(KRO_NET_IF_WLAN0);
  }
}

int32_t TakeLinkEvents(KroNetCtlContext& context) {
  return context.connection().interface == KRO_NET_IF_WLAN0 ? TakeWifiEvents(context.interfaces())
                                                            : TakeCableEvents(context.interfaces());
}

}  // namespace net::ctl
