// The three ways to get an address: static settings, DHCP and PPPoE.

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "net/config/interface_config.h"
#include "net/config/route_config.h"
#include "net/dhcp/dhcp_client.h"
#include "net/netctl/context.h"
#include "net/netctl/settings.h"
#include "net/pppoe/pppoe.h"

namespace net::ctl {
namespace {

constexpr int32_t kClientStackSize = 4096;

int32_t ClearDnsServers() {
  constexpr KroNetDnsInfo kNone = {};
  return kroNetSetDnsInfoToKernel(&kNone, 0);
}

// The second server is used only if there is a first one.
KroNetDnsInfo DnsServersOf(const KroNetCtlConnectConf& conf) {
  const KroNetInAddr primary = AddressIn(conf.primary_dns).value_or(0);
  return {{primary, primary == 0 ? 0 : AddressIn(conf.secondary_dns).value_or(0)}};
}

// The console's access point must leave the subnet in which the console gets an address. It is
// asked before the address is set, and again afterwards, because it may have been starting in
// between.
void AskAccessPointToYield(KroNetCtlContext& context, KroNetInAddr address, KroNetInAddr netmask) {
  uint8_t conflict = 0;
  if (context.hooks.check_conflict != nullptr) {
    context.hooks.check_conflict(&address, &netmask, &conflict);
  }
  if (conflict != 0) context.conflict = true;
}

void RestartAccessPointIfItYielded(KroNetCtlContext& context) {
  if (context.conflict.exchange(false) && context.hooks.restart_ap != nullptr) {
    context.hooks.restart_ap();
  }
}

int32_t _kro_net_ctl_start_static(KroNetCtlContext& context, const Connection& connection) {
  const KroNetCtlConnectConf& conf = connection.conf;
  const KroNetInAddr address = AddressIn(conf.address).value_or(0);
  const KroNetInAddr netmask = AddressIn(conf.netmask).value_or(0);
  AskAccessPointToYield(context, address, netmask);
  int32_t result = kroNetConfigSetIfaddr(connection.interface, &address, nullptr, &netmask);
  AskAccessPointToYield(context, address, netmask);
  RestartAccessPointIfItYielded(context);
  if (result < 0) return result;

  if (const KroNetInAddr router = AddressIn(conf.default_route).value_or(0)) {
    kroNetConfigSetDefaultRoute(&router, connection.interface);
  }
  const KroNetDnsInfo dns = DnsServersOf(conf);
  result = kroNetSetDnsInfoToKernel(&dns, 0);
  if (result < 0) return result;
  kroNetConfigAddMRoute(&address);
  return 0;
}

void AskAccessPointToYieldToLease(KroNetCtlContext& context) {
  KroNetDhcpInfo lease = {};
  if (kroNetDhcpGetInfo(context.connection().interface, &lease) < 0) return;
  AskAccessPointToYield(context, kroNetHtonl(lease.address), kroNetHtonl(lease.netmask));
}

// The callback of the DHCP client, on that client's thread.
void dhcp_cb(void* argument, int32_t event, int32_t code) {
  auto& context = *static_cast<KroNetCtlContext*>(argument);
  switch (event) {
    case KRO_NET_DHCP_EVENT_BEFORE_ADDRESS:
      AskAccessPointToYieldToLease(context);
      break;
    case KRO_NET_DHCP_EVENT_ADDRESS_SET:
      AskAccessPointToYieldToLease(context);
      RestartAccessPointIfItYielded(context);
      context.Post(kAddressObtained);
      break;
    case KRO_NET_DHCP_EVENT_ERROR:
      context.PostFailure(code);
      break;
  }
}

int32_t _kro_net_ctl_start_dhcp(KroNetCtlContext& context, const Connection& connection) {
  KroNetDhcpParam parameters = {};
  base::CopyTerminated(parameters.hostName, base::FieldText(connection.conf.dhcp_host_name));
  parameters.flags = KRO_NET_DHCP_FLAG_NO_RELEASE;
  if (connection.conf.dns_mode == KRO_NET_CTL_DNS_MANUAL) {
    parameters.flags |= KRO_NET_DHCP_FLAG_OWN_DNS;
    std::ranges::copy(DnsServersOf(connection.conf).servers, parameters.dnsServers);
  }
  return kroNetDhcpStart(connection.interface, dhcp_cb, &context, kClientStackSize,
                         context.priority(), &parameters);
}

// The callback of the PPPoE client, on that client's thread.
void poeclient_cb(void* argument, int32_t event, int32_t code) {
  auto& context = *static_cast<KroNetCtlContext*>(argument);
  if (event == KRO_NET_PPPOE_EVENT_CONNECTED) context.Post(kAddressObtained);
  if (event == KRO_NET_PPPOE_EVENT_ERROR) context.PostFailure(code);
}

int32_t _kro_net_ctl_start_poeclient(KroNetCtlContext& context, const Connection& connection) {
  KroNetPppoeParam parameters = {};
  base::CopyTerminated(parameters.userName, base::FieldText(connection.conf.pppoe_user));
  base::CopyTerminated(parameters.password, base::FieldText(connection.conf.pppoe_password));
  parameters.mtu = static_cast<int32_t>(connection.conf.mtu);
  if (connection.conf.dns_mode == KRO_NET_CTL_DNS_MANUAL) {
    parameters.options = KRO_NET_PPPOE_OPTION_MANUAL_DNS;
    std::ranges::copy(DnsServersOf(connection.conf).servers, parameters.dnsServers);
  }
  return kroNetPppoeStart(connection.interface, KRO_NET_IF_PPPOE0, poeclient_cb, &context,
                          kClientStackSize, context.priority(), &parameters);
}

int32_t StartMethod(KroNetCtlContext& context, const Connection& connection) {
  switch (connection.conf.ip_method) {
    case KRO_NET_CTL_IP_STATIC:
      return _kro_net_ctl_start_static(context, connection);
    case KRO_NET_CTL_IP_PPPOE:
      return _kro_net_ctl_start_poeclient(context, connection);
    default:
      return _kro_net_ctl_start_dhcp(context, connection);
  }
}

void StopMethod(KroNetCtlContext& context, const Connection& connection) {
  if (!std::exchange(context.method_is_running, false)) return;
  switch (connection.conf.ip_method) {
    case KRO_NET_CTL_IP_STATIC: {
      const KroNetInAddr address = AddressIn(connection.conf.address).value_or(0);
      kroNetConfigDelMRoute(&address);
      break;
    }
    case KRO_NET_CTL_IP_PPPOE:
      kroNetPppoeStop(KRO_NET_IF_PPPOE0);
      break;
    default:
      kroNetDhcpStop(connection.interface);
  }
  // The last events of this client must not be mistaken for events of the next one.
  context.Take(kAddressObtained | kFailure);
}

}  // namespace

int32_t ObtainAddress(KroNetCtlContext& context) {
  const Connection connection = context.connection();
  int32_t result = ClearDnsServers();
  if (result >= 0) result = StartMethod(context, connection);
  if (result < 0) return result;
  context.method_is_running = true;
  if (connection.conf.ip_method == KRO_NET_CTL_IP_STATIC) return 0;

  result = _kro_net_ctl_wait_event(context);
  if (result != 0) StopMethod(context, connection);
  return result;
}

void ConfirmAddress(const Connection& connection) {
  if (connection.conf.ip_method == KRO_NET_CTL_IP_DHCP) dhcp::ConfirmLease(connection.interface);
}

// Leaves 0 in each field that can't be read.
IpInfo _kro_net_ctl_get_ip_info(const Connection& connection) {
  const bool pppoe = connection.conf.ip_method == KRO_NET_CTL_IP_PPPOE;
  KroNetIfRecord record = {};
  kroNetGetIfList(pppoe ? KRO_NET_IF_PPPOE0 : connection.interface, &record, 1);
  const KroNetIfaddr& entry = record.addresses[record.addresses[0].address != 0 ? 0 : 1];
  IpInfo ip = {.mtu = record.mtu, .address = entry.address, .netmask = entry.netmask};
  kroNetConfigGetDefaultRoute(&ip.default_route);
  kroNetGetDnsInfo(&ip.dns, 0);
  return ip;
}

void _kro_net_ctl_stop_all_submodules(KroNetCtlContext& context) {
  const Connection connection = context.connection();
  StopMethod(context, connection);
  kroNetConfigDelIfaddr(connection.interface);
  kroNetConfigDelDefaultRoute();
  ClearDnsServers();
}

}  // namespace net::ctl
