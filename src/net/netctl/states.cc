// The four states of a connection.
//
//   disconnected --request, retry--> connecting --link up--> obtaining --address--> obtained
//
// If the link is lost while the address is being obtained, the machine goes back to connecting, and
// the interface stays up. It does the same if a Wi-Fi link is lost later. In that case the address
// is kept too, and connecting leads directly to obtained, while DHCP checks whether the address is
// still valid. Every other failure, and a disconnect request, removes everything and leads to
// disconnected.

#include "net/netctl/context.h"
#include "net/netctl/settings.h"

namespace net::ctl {
namespace {

bool IsWifiLinkLoss(int32_t error) {
  return error == KRO_NET_CTL_ERROR_WIFI_LINK_LOST || error == KRO_NET_CTL_ERROR_WIFI_DROPPED;
}

Transition Reconnect(KroNetCtlContext& context, int32_t lost_link_error) {
  context.lost_link_error = lost_link_error;
  LeaveLink(context);
  return {KRO_NET_CTL_STATE_CONNECTING, KRO_NET_CTL_CAUSE_LINK_LOST};
}

Transition TearDown(KroNetCtlContext& context, int32_t error) {
  // If there is no interface yet, nothing has been set, and the routes that exist belong to others.
  if (const int32_t interface = context.connection().interface; interface != kNoInterface) {
    _kro_net_ctl_stop_all_submodules(context);
    LeaveLink(context);
    context.interfaces().BringDown(interface);
  }
  context.lost_link_error = 0;
  context.Update([](Connection& connection) {
    connection.interface = kNoInterface;
    connection.ip.reset();
  });
  context.EndRun();
  if (error == KRO_NET_CTL_ERROR_INTERRUPTED) {
    return {KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_CAUSE_DISCONNECT_REQUEST};
  }
  return {KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_CAUSE_ERROR, error};
}

Transition Obtained(KroNetCtlContext& context) {
  const IpInfo ip = _kro_net_ctl_get_ip_info(context.connection());
  context.Update([&](Connection& connection) { connection.ip = ip; });
  return {KRO_NET_CTL_STATE_IPOBTAINED, KRO_NET_CTL_CAUSE_IP_OBTAINED};
}

}  // namespace

Transition _kro_net_ctl_disconnected(KroNetCtlContext& context) {
  switch (context.WaitIdle()) {
    case kStopRequest:
      return {KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_CAUSE_DISCONNECT_REQUEST};
    case kStartRequest:
      return {KRO_NET_CTL_STATE_CONNECTING, KRO_NET_CTL_CAUSE_CONNECT_REQUEST};
    case kRetry:
      return {KRO_NET_CTL_STATE_CONNECTING, KRO_NET_CTL_CAUSE_RETRY};
    default:
      return context.Stay();
  }
}

Transition _kro_net_ctl_connecting(KroNetCtlContext& context) {
  const bool reconnecting = context.lost_link_error != 0;
  int32_t result = 0;
  if (!reconnecting && UsesAoss(context.connection().conf)) result = ChooseAossAccessPoint(context);
  if (result == 0) result = _kro_net_ctl_connect(context);
  if (result != 0) {
    // Callbacks are told how the link was lost, not why it couldn't be restored.
    const bool link_stays_lost = reconnecting && result != KRO_NET_CTL_ERROR_INTERRUPTED;
    return TearDown(context, link_stays_lost ? context.lost_link_error : result);
  }
  context.lost_link_error = 0;
  const Connection connection = context.connection();
  const bool has_address = connection.ip.has_value();
  if (has_address) ConfirmAddress(connection);
  return {has_address ? KRO_NET_CTL_STATE_IPOBTAINED : KRO_NET_CTL_STATE_IPOBTAINING,
          KRO_NET_CTL_CAUSE_LINK_UP};
}

Transition _kro_net_ctl_ipobtaining(KroNetCtlContext& context) {
  const int32_t result = ObtainAddress(context);
  if (IsWifiLinkLoss(result) || IsCableEvent(result)) return Reconnect(context, result);
  return result == 0 ? Obtained(context) : TearDown(context, result);
}

Transition _kro_net_ctl_ipobtained(KroNetCtlContext& context) {
  const int32_t error = _kro_net_ctl_wait_event(context);
  if (error == 0) return Obtained(context);  // the server has sent other settings
  return IsWifiLinkLoss(error) ? Reconnect(context, error) : TearDown(context, error);
}

}  // namespace net::ctl
