#include "net/apctl/context.h"

#include <bit>
#include <utility>

#include "base/text.h"
#include "net/apctl/settings.h"
#include "net/config/interface_config.h"
#include "net/config/route_config.h"
#include "net/config/wlan_control.h"
#include "net/dhcp/dhcp_server.h"
#include "platform/net/device_control.h"
#include "platform/net/interface_events.h"

namespace net::apctl {

int32_t KroNetApctlContext::_kro_net_apctl_start_req(const KroNetApctlStartConf& conf,
                                                     int32_t checked, bool retry_mode) {
  base::Lock hold(lock);
  if (!accepts_start()) return KRO_NET_APCTL_ERROR_BUSY;
  if (checked != 0) return checked;
  conf_ = conf;
  RequestStart(retry_mode);
  return 0;
}

int32_t KroNetApctlContext::_kro_net_apctl_get_info_80211(KroNetApctlInfo* info) const {
  base::Lock hold(lock);
  if (!has_information()) return KRO_NET_APCTL_ERROR_NOT_STARTED;
  const int32_t now = state();
  *info = {};
  base::CopyTerminated(info->ssid, base::FieldText(conf_.ssid));
  info->security = conf_.security;
  info->channel = 1;
  info->dhcp_server = 1;
  if (now >= KRO_NET_APCTL_STATE_LANSETTING) {
    info->bssid = std::bit_cast<KroNetEtherAddr>(description_.address);
    info->channel = description_.channel;
  }
  if (now == KRO_NET_APCTL_STATE_STARTED) {
    const KroNetInAddr address = address_;
    info->dhcp_server = conf_.dhcp_server != 0;
    kroNetInetNtop(KRO_NET_AF_INET, &address, info->address, sizeof info->address);
    kroNetInetNtop(KRO_NET_AF_INET, &kNetmask, info->netmask, sizeof info->netmask);
  }
  return 0;
}

Transition KroNetApctlContext::RunState(int32_t state) {
  switch (state) {
    case KRO_NET_APCTL_STATE_APSTARTING:
      return _kro_net_apctl_apstarting();
    case KRO_NET_APCTL_STATE_LANSETTING:
      return _kro_net_apctl_lansetting();
    case KRO_NET_APCTL_STATE_STARTED:
      return _kro_net_apctl_started();
    default:
      return _kro_net_apctl_stopped();
  }
}

Transition KroNetApctlContext::_kro_net_apctl_stopped() {
  switch (WaitIdle()) {
    case kStopRequest:
      return {KRO_NET_APCTL_STATE_STOPPED, KRO_NET_APCTL_CAUSE_STOP_REQUEST};
    case kRestartRequest:
      return {KRO_NET_APCTL_STATE_STOPPED, KRO_NET_APCTL_CAUSE_RESTART_REQUEST};
    case kStartRequest:
      return {KRO_NET_APCTL_STATE_APSTARTING, KRO_NET_APCTL_CAUSE_START_REQUEST};
    case kRetry:
      return {KRO_NET_APCTL_STATE_APSTARTING, KRO_NET_APCTL_CAUSE_RETRY};
    default:
      return Stay();
  }
}

Transition KroNetApctlContext::_kro_net_apctl_apstarting() {
  if (const int32_t error = _kro_net_apctl_start()) {
    return TearDown(KRO_NET_APCTL_CAUSE_ERROR, error);
  }
  return {KRO_NET_APCTL_STATE_LANSETTING, KRO_NET_APCTL_CAUSE_AP_UP};
}

Transition KroNetApctlContext::_kro_net_apctl_lansetting() {
  KroNetInAddr address = 0;
  int32_t result = _kro_net_apctl_set_ap_ip_address(&address);
  if (result == 0) address_ = address;
  if (result == 0 && conf().dhcp_server != 0) result = _kro_net_apctl_start_dhcps(address);
  if (result != 0) return TearDown(KRO_NET_APCTL_CAUSE_ERROR, result);
  return {KRO_NET_APCTL_STATE_STARTED, KRO_NET_APCTL_CAUSE_LAN_SET};
}

Transition KroNetApctlContext::_kro_net_apctl_started() {
  switch (Wait()) {
    case kStopRequest:
      return TearDown(KRO_NET_APCTL_CAUSE_STOP_REQUEST);
    case kRestartRequest:
      return TearDown(KRO_NET_APCTL_CAUSE_RESTART_REQUEST);
    default:
      return TearDown(KRO_NET_APCTL_CAUSE_ERROR, failure());
  }
}

int32_t KroNetApctlContext::_kro_net_apctl_start() {
  if (!enabled()) return KRO_NET_APCTL_ERROR_DISABLED;
  if (const int32_t result = interfaces().BringUp(kInterface)) return result;
  platform::WifiAccessPointSettings settings;
  if (const int32_t result = _kro_net_apctl_set_wifi_setting(conf(), &settings)) return result;

  int32_t result = kroNetConfigWlanApStart(kInterface, &settings);
  if (result == base::ErrorCode(platform::kChannelNotAllowed)) {
    settings.description.channel = 0;
    result = kroNetConfigWlanApStart(kInterface, &settings);
  }
  if (result < 0) return result;
  base::Lock hold(lock);
  description_ = settings.description;
  return 0;
}

int32_t KroNetApctlContext::_kro_net_apctl_start_dhcps(KroNetInAddr address) {
  constexpr int32_t kStackSize = 4096;
  KroNetDhcpdParam parameters = {};
  parameters.address = address;
  parameters.netmask = kNetmask;
  const int32_t result =
      kroNetDhcpdStart(kInterface, nullptr, nullptr, kStackSize, priority(), &parameters);
  server_is_running_ = result >= 0;
  return server_is_running_ ? 0 : result;
}

Transition KroNetApctlContext::TearDown(KroNetApctlCause cause, int32_t error) {
  if (std::exchange(server_is_running_, false)) kroNetDhcpdStop(kInterface);
  if (const KroNetInAddr address = address_.exchange(0)) kroNetConfigDelMRoute(&address);
  kroNetConfigDelIfaddr(kInterface);
  kroNetConfigWlanApStop(kInterface);
  interfaces().BringDown(kInterface);
  EndRun();
  return {KRO_NET_APCTL_STATE_STOPPED, cause, error};
}

int32_t KroNetApctlContext::ReadEnabled(int32_t* enabled) {
  return _kro_net_apctl_get_ap_flag(enabled);
}

int32_t KroNetApctlContext::TakeLinkFailure() {
  const bool failed = interfaces().Take(kInterface, platform::kAccessPointFailed) != 0;
  return failed ? KRO_NET_APCTL_ERROR_DRIVER_FAILURE : 0;
}

KroNetApctlStartConf KroNetApctlContext::conf() const {
  base::Lock hold(lock);
  return conf_;
}

}  // namespace net::apctl
