#include "net/netctl/netctl.h"

#include "net/config/interface_config.h"
#include "net/netctl/context.h"
#include "net/netctl/settings.h"
#include "net/porting/registry.h"
#include "platform/log.h"

using namespace net::ctl;

namespace {

void _kro_net_ctl_up_lo0() {
  constexpr KroNetInAddr kAddress = net::Ipv4(127, 0, 0, 1);
  kroNetConfigUpInterface(KRO_NET_IF_LO0);
  kroNetConfigSetIfaddr(KRO_NET_IF_LO0, &kAddress, nullptr, nullptr);
}

int32_t Check(const KroNetCtlConnectConf& conf, const char* whose) {
  const WrongSetting wrong = _kro_net_ctl_check_setting(conf);
  return wrong.error == 0 ? 0 : net::RefuseSetting("Network control", whose, wrong.id, wrong.error);
}

int32_t ConnectAsInRegistry(bool retry_mode) {
  const TheNetCtl::Call control;
  if (!control) return control.error();
  KroNetCtlConnectConf conf;
  int32_t checked = _kro_net_ctl_get_setting_registry(&conf);
  if (checked == 0) checked = Check(conf, "the setting");
  return control->inetInfo.RequestConnect(conf, checked, retry_mode);
}

int32_t _kro_net_ctl_unfreeze_libnetctl(NetCtl& control) {
  if (const int32_t result = kroNetConfigCleanUpAllInterfaces(); result < 0) {
    platform::Log("%s: kroNetConfigCleanUpAllInterfaces() failed. ret = 0x%x\n", __func__, result);
  }
  control.freezing_process = kNoProcess;
  return 0;
}

}  // namespace

void NetCtl::Terminate() {
  inetInfo.Terminate();
  inet6Info.Terminate();
  kroNetConfigDownInterface(KRO_NET_IF_LO0);
}

int32_t kroNetCtlInitHul(uint32_t stack_size, int32_t priority, uint32_t stack_size6,
                         int32_t priority6, const KroNetCtlApctlHooks* hooks) {
  return TheNetCtl::Init([=](NetCtl& control) {
    _kro_net_ctl_up_lo0();
    if (hooks != nullptr) control.inetInfo.hooks = *hooks;
    const int32_t result = control.inetInfo.Launch("KroNetCtlInet", stack_size, priority);
    if (result != 0) return result;
    return control.inet6Info.Launch("KroNetCtlInet6", stack_size6, priority6);
  });
}

int32_t kroNetCtlTermHul() { return TheNetCtl::Term(); }

int32_t kroNetCtlRegisterCallbackHul(KroNetCtlCallback callback, void* argument, int32_t* id) {
  const TheNetCtl::Call control({id});
  if (!control) return control.error();
  if (callback == nullptr) return KRO_NET_CTL_ERROR_NULL;
  const bool added = control->inetInfo.callbacks().Add(callback, argument, id);
  return added ? 0 : KRO_NET_CTL_ERROR_CALLBACKS_FULL;
}

int32_t kroNetCtlUnregisterCallbackHul(int32_t id) {
  const TheNetCtl::Call control;
  if (!control) return control.error();
  return control->inetInfo.callbacks().Remove(id) ? 0 : KRO_NET_CTL_ERROR_CALLBACK_ID;
}

int32_t kroNetCtlConnectHul() { return ConnectAsInRegistry(/*retry_mode=*/false); }

int32_t kroNetCtlConnectWithRetryHul() { return ConnectAsInRegistry(/*retry_mode=*/true); }

int32_t kroNetCtlConnectConfHul(const KroNetCtlConnectConf* conf) {
  const TheNetCtl::Call control({conf});
  if (!control) return control.error();
  return control->inetInfo.RequestConnect(*conf, Check(*conf, "its caller's"),
                                          /*retry_mode=*/false);
}

int32_t kroNetCtlDisconnectHul() {
  const TheNetCtl::Call control;
  if (!control) return control.error();
  control->inetInfo.RequestStop();
  return 0;
}

int32_t kroNetCtlGetStateHul(int32_t* state) {
  const TheNetCtl::Call control({state});
  if (!control) return control.error();
  *state = control->inetInfo.state();
  return 0;
}

int32_t kroNetCtlGetState(int32_t* state) { return kroNetCtlGetStateHul(state); }

int32_t kroNetCtlGetNetFlagIntHul(int32_t* enabled) {
  const TheNetCtl::Call control({enabled});
  return control ? _kro_net_ctl_get_net_flag_registry(enabled) : control.error();
}

int32_t kroNetCtlFreezeLibnetctlHul(int32_t process_id) {
  const TheNetCtl::Call control;
  if (!control) return control.error();
  control->inetInfo.RequestStop();
  control->freezing_process = process_id;
  return 0;
}

int32_t kroNetCtlUnfreezeLibnetctlHul() {
  const TheNetCtl::Call control;
  return control ? _kro_net_ctl_unfreeze_libnetctl(*control) : control.error();
}

int32_t kroNetCtlNotifyProcessExitHul(int32_t process_id) {
  const TheNetCtl::Call control;
  if (!control) return control.error();
  const bool has_frozen = process_id != kNoProcess && process_id == control->freezing_process;
  return has_frozen ? _kro_net_ctl_unfreeze_libnetctl(*control) : 0;
}
