#include "net/apctl/apctl.h"

#include "common_lib/frame/instance.h"
#include "net/apctl/context.h"
#include "net/apctl/settings.h"
#include "net/libnet/net_error.h"

using namespace net::apctl;

namespace {

using TheApctl =
    frame::Instance<KroNetApctlContext, frame::Refusals{KRO_NET_APCTL_ERROR_NOT_INITIALIZED,
                                                        KRO_NET_APCTL_ERROR_INITIALIZED,
                                                        KRO_NET_APCTL_ERROR_NULL, net::kNoMemory}>;

int32_t StartAsInRegistry(bool retry_mode) {
  const TheApctl::Call control;
  if (!control) return control.error();
  KroNetApctlStartConf conf;
  const int32_t checked = _kro_net_apctl_get_setting(&conf);
  return control->_kro_net_apctl_start_req(conf, checked, retry_mode);
}

}  // namespace

int32_t kroNetApctlInitHul(uint32_t stack_size, int32_t priority) {
  return TheApctl::Init([=](KroNetApctlContext& context) {
    return context.Launch("KroNetApctl", stack_size, priority);
  });
}

int32_t kroNetApctlTermHul() { return TheApctl::Term(); }

int32_t kroNetApctlRegisterCallbackHul(KroNetApctlCallback callback, void* argument, int32_t* id) {
  const TheApctl::Call control({id});
  if (!control) return control.error();
  if (callback == nullptr) return KRO_NET_APCTL_ERROR_NULL;
  const bool added = control->callbacks().Add(callback, argument, id);
  return added ? 0 : KRO_NET_APCTL_ERROR_CALLBACKS_FULL;
}

int32_t kroNetApctlUnregisterCallbackHul(int32_t id) {
  const TheApctl::Call control;
  if (!control) return control.error();
  return control->callbacks().Remove(id) ? 0 : KRO_NET_APCTL_ERROR_CALLBACK_ID;
}

int32_t kroNetApctlStartHul() { return StartAsInRegistry(/*retry_mode=*/false); }

int32_t kroNetApctlStartWithRetryHul() { return StartAsInRegistry(/*retry_mode=*/true); }

int32_t kroNetApctlStartConfHul(const KroNetApctlStartConf* conf) {
  const TheApctl::Call control({conf});
  if (!control) return control.error();
  const int32_t checked = _kro_net_apctl_check_ssid_and_wifi_security(*conf);
  return control->_kro_net_apctl_start_req(*conf, checked, /*retry_mode=*/false);
}

int32_t kroNetApctlStopHul() {
  const TheApctl::Call control;
  if (!control) return control.error();
  control->RequestStop();
  return 0;
}

int32_t kroNetApctlRestartHul() {
  const TheApctl::Call control;
  if (!control) return control.error();
  control->Post(net::kRestartRequest);
  return 0;
}

int32_t kroNetApctlGetStateHul(int32_t* state) {
  const TheApctl::Call control({state});
  if (!control) return control.error();
  *state = control->state();
  return 0;
}

int32_t kroNetApctlGetInfoHul(KroNetApctlInfo* info) {
  const TheApctl::Call control({info});
  return control ? control->_kro_net_apctl_get_info_80211(info) : control.error();
}

int32_t kroNetApctlCheckIpAddrConflictHul(const KroNetInAddr* address, const KroNetInAddr* netmask,
                                          uint8_t* conflict) {
  const TheApctl::Call control({address, netmask, conflict});
  if (!control) return control.error();
  *conflict = _kro_net_apctl_check_ip_addr_conflict(*address, *netmask);
  return 0;
}
