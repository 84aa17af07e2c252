// What callers may ask about the connection.

#include <bit>
#include <cstring>

#include "base/text.h"
#include "net/config/wlan_control.h"
#include "net/libnet/info/interfaces.h"
#include "net/netctl/context.h"

namespace net::ctl {
namespace {

// Writes the answer for a caller. Callers may pass only the member of KroNetCtlInfo that they ask
// for, so each answer writes only the bytes of that member.
class Answer {
 public:
  explicit Answer(void* info) : info_(info) {}

  template <typename T>
  int32_t Value(T value) {
    memcpy(info_, &value, sizeof value);
    return 0;
  }
  int32_t Number(int32_t number) { return Value(number); }

  // The member is as large as the settings' field.
  int32_t Text(std::span<const char> field) {
    base::CopyTerminated({static_cast<char*>(info_), field.size()}, base::FieldText(field));
    return 0;
  }

  int32_t Address(KroNetInAddr address) {
    char text[KRO_NET_INET_ADDRSTRLEN] = {};
    if (kroNetInetNtop(KRO_NET_AF_INET, &address, text, sizeof text) == nullptr) {
      return KRO_NET_CTL_ERROR_ADDRESS;
    }
    return Text(text);
  }

 private:
  void* info_;
};

bool HasLinkInformation(int32_t state) { return state >= KRO_NET_CTL_STATE_IPOBTAINING; }

int32_t AboutAddress(const Connection& connection, int32_t code, Answer answer) {
  if (!connection.ip) return KRO_NET_CTL_ERROR_NOT_AVAILABLE;
  const IpInfo& ip = *connection.ip;
  switch (code) {
    case KRO_NET_CTL_INFO_MTU:
      return answer.Number(ip.mtu);
    case KRO_NET_CTL_INFO_IP_ADDRESS:
      return answer.Address(ip.address);
    case KRO_NET_CTL_INFO_NETMASK:
      return answer.Address(ip.netmask);
    case KRO_NET_CTL_INFO_DEFAULT_ROUTE:
      return answer.Address(ip.default_route);
    default:
      return answer.Address(ip.dns.servers[code == KRO_NET_CTL_INFO_PRIMARY_DNS ? 0 : 1]);
  }
}

int32_t AboutAccessPoint(const Connection& connection, int32_t state, int32_t code, Answer answer) {
  if (!HasLinkInformation(state)) return KRO_NET_CTL_ERROR_NOT_CONNECTED;
  if (connection.interface != KRO_NET_IF_WLAN0) return KRO_NET_CTL_ERROR_NOT_AVAILABLE;
  const platform::WifiDescription& joined = connection.access_point;
  return code == KRO_NET_CTL_INFO_CHANNEL
             ? answer.Value(joined.channel)
             : answer.Value(std::bit_cast<KroNetEtherAddr>(joined.address));
}

// With AOSS, the connection has no interface until a scan has chosen the network. Until then, there
// is no network to describe.
int32_t AboutWifiNetwork(const Connection& connection, int32_t state, int32_t code, Answer answer) {
  if (connection.interface != KRO_NET_IF_WLAN0) return KRO_NET_CTL_ERROR_NOT_AVAILABLE;
  if (code == KRO_NET_CTL_INFO_SSID) return answer.Text(connection.conf.ssid);
  return answer.Number(HasLinkInformation(state) ? SecurityOf(connection.access_point)
                                                 : connection.conf.security);
}

int32_t AboutSignal(const Connection& connection, int32_t state, int32_t code, Answer answer) {
  if (connection.interface != KRO_NET_IF_WLAN0) return KRO_NET_CTL_ERROR_NOT_AVAILABLE;
  if (!HasLinkInformation(state)) return KRO_NET_CTL_ERROR_NOT_CONNECTED;
  platform::WifiSignal signal = {};
  const int32_t result = kroNetConfigWlanInfraGetRssiInfo(KRO_NET_IF_WLAN0, &signal);
  if (result < 0) return result;
  return code == KRO_NET_CTL_INFO_RSSI_DBM ? answer.Number(signal.dbm)
                                           : answer.Value(signal.percent);
}

int32_t AboutSettings(const KroNetCtlConnectConf& conf, int32_t code, Answer answer) {
  switch (code) {
    case KRO_NET_CTL_INFO_DEVICE:
      return answer.Number(conf.device);
    case KRO_NET_CTL_INFO_IP_METHOD:
      return answer.Number(conf.ip_method);
    case KRO_NET_CTL_INFO_DHCP_HOST_NAME:
      return answer.Text(conf.dhcp_host_name);
    case KRO_NET_CTL_INFO_PPPOE_USER:
      return answer.Text(conf.pppoe_user);
    case KRO_NET_CTL_INFO_PROXY_ENABLED:
      return answer.Number(conf.proxy_enabled);
    case KRO_NET_CTL_INFO_PROXY_SERVER:
      return answer.Text(conf.proxy_server);
    case KRO_NET_CTL_INFO_PROXY_PORT:
      return answer.Value(static_cast<uint16_t>(conf.proxy_port));
    case KRO_NET_CTL_INFO_WIFI_MODE:
      return answer.Number(conf.wifi_mode);
    default:
      return KRO_NET_CTL_ERROR_INFO_CODE;
  }
}

int32_t About(const Connection& connection, int32_t state, int32_t code, Answer answer) {
  switch (code) {
    case KRO_NET_CTL_INFO_ETHER_ADDR:
      return HasLinkInformation(state) ? answer.Value(connection.ether_addr)
                                       : KRO_NET_CTL_ERROR_NOT_CONNECTED;
    case KRO_NET_CTL_INFO_LINK:
      return answer.Number(connection.link_up);
    case KRO_NET_CTL_INFO_BSSID:
    case KRO_NET_CTL_INFO_CHANNEL:
      return AboutAccessPoint(connection, state, code, answer);
    case KRO_NET_CTL_INFO_SSID:
    case KRO_NET_CTL_INFO_WIFI_SECURITY:
      return AboutWifiNetwork(connection, state, code, answer);
    case KRO_NET_CTL_INFO_RSSI_DBM:
    case KRO_NET_CTL_INFO_RSSI_PERCENTAGE:
      return AboutSignal(connection, state, code, answer);
    case KRO_NET_CTL_INFO_MTU:
    case KRO_NET_CTL_INFO_IP_ADDRESS:
    case KRO_NET_CTL_INFO_NETMASK:
    case KRO_NET_CTL_INFO_DEFAULT_ROUTE:
    case KRO_NET_CTL_INFO_PRIMARY_DNS:
    case KRO_NET_CTL_INFO_SECONDARY_DNS:
      return AboutAddress(connection, code, answer);
    default:
      return AboutSettings(connection.conf, code, answer);
  }
}

}  // namespace
}  // namespace net::ctl

using namespace net::ctl;

int32_t kroNetCtlGetInfoHul(int32_t code, void* info) {
  const TheNetCtl::Call control({info});
  if (!control) return control.error();
  // The state is read first. The information that belongs to a state is stored before the machine
  // enters that state, so it is there.
  const int32_t state = control->inetInfo.state();
  const std::optional<Connection> connection = control->inetInfo.information();
  if (!connection) return KRO_NET_CTL_ERROR_NOT_CONNECTED;
  return About(*connection, state, code, Answer(info));
}

int32_t kroNetCtlGetIfStatHul(KroNetCtlIfStat* statistics) {
  const TheNetCtl::Call control({statistics});
  if (!control) return control.error();
  const std::optional<Connection> connection = control->inetInfo.information();
  if (!connection || connection->interface == kNoInterface) return KRO_NET_CTL_ERROR_NOT_CONNECTED;
  KroNetIfRecord record = {};
  const int32_t result = kroNetGetIfList(connection->interface, &record, 1);
  if (result < 0) return result;
  statistics->device = connection->conf.device;
  statistics->sent_bytes = record.sent.bytes;
  statistics->received_bytes = record.received.bytes;
  return 0;
}
