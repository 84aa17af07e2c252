#include "net/netctl/context.h"

#include <algorithm>
#include <utility>

#include "net/libnet/interface_name.h"
#include "net/netctl/settings.h"
#include "platform/log.h"

namespace net::ctl {
namespace {

// Logs an error. On a new device, the most common reason is an interface with another name, which
// the error's number doesn't show.
void PrintError(int32_t error, int32_t device) {
  platform::Log("\n*** network error happened: 0x%x ***\n", error);
  const int32_t interface = device == KRO_NET_CTL_DEVICE_WIFI ? KRO_NET_IF_WLAN0 : KRO_NET_IF_ETH0;
  if (kroNetGetNameToIndex(interface) == kNotPresent) {
    platform::Log("[network] there is no interface %s\n", kroNetGetIfName(interface));
  }
}

void PrintAddress(KroNetInAddr address) {
  char text[KRO_NET_INET_ADDRSTRLEN];
  if (address != 0 && kroNetInetNtop(KRO_NET_AF_INET, &address, text, sizeof text) != nullptr) {
    platform::Log("\n*** network ready. myaddr: %s ***\n", text);
  }
}

}  // namespace

int32_t KroNetCtlContext::RequestConnect(const KroNetCtlConnectConf& conf, int32_t checked,
                                         bool retry_mode) {
  base::Lock hold(lock);
  if (!accepts_start()) return KRO_NET_CTL_ERROR_BUSY;
  if (checked != 0) return checked;
  connection_.conf = conf;
  for (size_t i = 0; i < join_elements_.size(); ++i) {
    join_elements_[i] = ElementBlock(conf.join_elements[i]);
    connection_.conf.join_elements[i] = {};
  }
  RequestStart(retry_mode);
  return 0;
}

Connection KroNetCtlContext::connection() const {
  base::Lock hold(lock);
  return connection_;
}

std::optional<Connection> KroNetCtlContext::information() const {
  base::Lock hold(lock);
  if (!has_information()) return std::nullopt;
  return connection_;
}

std::array<ElementBlock, 2> KroNetCtlContext::join_elements() const {
  base::Lock hold(lock);
  return join_elements_;
}

Transition KroNetCtlContext::RunState(int32_t state) {
  constexpr Transition (*kStates[])(KroNetCtlContext&) = {
      _kro_net_ctl_disconnected, _kro_net_ctl_connecting, _kro_net_ctl_ipobtaining,
      _kro_net_ctl_ipobtained};
  return kStates[state](*this);
}

int32_t KroNetCtlContext::ReadEnabled(int32_t* enabled) {
  return _kro_net_ctl_get_net_flag_registry(enabled);
}

int32_t KroNetCtlContext::TakeLinkFailure() { return TakeLinkEvents(*this); }

void KroNetCtlContext::ServeScanRequest() {
  const int32_t result = _kro_net_ctl_scan(*this, /*for_all=*/false);
  Report(state(), {state(), KRO_NET_CTL_CAUSE_SCAN_DONE, result});
}

void KroNetCtlContext::Report(int32_t old_state, const Transition& step) {
  if (step.cause == KRO_NET_CTL_CAUSE_ERROR && IsNews(step.value)) {
    PrintError(step.value, connection().conf.device);
  }
  if (step.cause == KRO_NET_CTL_CAUSE_IP_OBTAINED) PrintAddress(connection().ip->address);
  StateMachine::Report(old_state, step);
}

bool KroNetCtlContext::IsNews(int32_t error) {
  const auto place = std::ranges::find_if(
      logged_errors_, [=](int32_t logged) { return logged == 0 || logged == error; });
  return place != logged_errors_.end() && std::exchange(*place, error) == 0;
}

int32_t _kro_net_ctl_wait_event(KroNetCtlContext& context, platform::Deadline deadline) {
  switch (context.Wait(deadline)) {
    case kNoEvent:
    case kAddressObtained:
      return 0;
    case kFailure:
      return context.failure();
    default:
      return KRO_NET_CTL_ERROR_INTERRUPTED;
  }
}

}  // namespace net::ctl
