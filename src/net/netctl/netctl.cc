#include "net/netctl/netctl.h"

#include "net/config/interface_config.h"
#include "net/netctl/context.h"
#include "net/netctl/settings.h"
#include "platform/log.h"

using namespace net::ctl;

namespace {

void _kro_net_ctl_up_lo0() {
  constexpr KroNetInAddr kAddress = net::Ipv4(127, 0, 0, 1);
  kroNetConfigUpInterface(KRO_NET_IF_LO0);
  kroNetConfigSetIfaddr(KRO_NET_IF_LO0, &kAddress, nullptr, nullptr);
}

int32_t ConnectAsInRegistry(bool retry_mode) {
  return WithContext({}, [=](KroNetCtlContext& context) {
    KroNetCtlConnectConf conf;
    int32_t checked = _kro_net_ctl_get_setting_registry(&conf);
    if (checked == 0) checked = _kro_net_ctl_check_setting(conf);
    return context.RequestConnect(conf, checked, retry_mode);
  });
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
  return WithContext({id}, [=](KroNetCtlContext& context) {
    if (callback == nullptr) return KRO_NET_CTL_ERROR_NULL;
    return context.callbacks().Add(callback, argument, id) ? 0 : KRO_NET_CTL_ERROR_CALLBACKS_FULL;
  });
}

int32_t kroNetCtlUnregisterCallbackHul(int32_t id) {
  return WithContext({}, [=](KroNetCtlContext& context) {
    return context.callbacks().Remove(id) ? 0 : KRO_NET_CTL_ERROR_CALLBACK_ID;
  });
}

int32_t kroNetCtlConnectHul() { return ConnectAsInRegistry(/*retry_mode=*/false); }

int32_t kroNetCtlConnectWithRetryHul() { return ConnectAsInRegistry(/*retry_mode=*/true); }

int32_t kroNetCtlConnectConfHul(const KroNetCtlConnectConf* conf) {
  return WithContext({conf}, [=](KroNetCtlContext& context) {
    return context.RequestConnect(*conf, _kro_net_ctl_check_setting(*conf), /*retry_mode=*/false);
  });
}

int32_t kroNetCtlDisconnectHul() {
  return WithContext({}, [](KroNetCtlContext& context) {
    context.RequestStop();
    return 0;
  });
}

int32_t kroNetCtlGetStateHul(int32_t* state) {
  return WithContext({state}, [=](KroNetCtlContext& context) {
    *state = context.state();
    return 0;
  });
}

int32_t kroNetCtlGetState(int32_t* state) { return kroNetCtlGetStateHul(state); }

int32_t kroNetCtlGetNetFlagIntHul(int32_t* enabled) {
  return WithContext(
      {enabled}, [=](KroNetCtlContext&) { return _kro_net_ctl_get_net_flag_registry(enabled); });
}

int32_t kroNetCtlFreezeLibnetctlHul(int32_t process_id) {
  return TheNetCtl::With({}, [=](NetCtl& control) {
    control.inetInfo.RequestStop();
    control.freezing_process = process_id;
    return 0;
  });
}

int32_t kroNetCtlUnfreezeLibnetctlHul() {
  return TheNetCtl::With({}, _kro_net_ctl_unfreeze_libnetctl);
}

int32_t kroNetCtlNotifyProcessExitHul(int32_t process_id) {
  return TheNetCtl::With({}, [=](NetCtl& control) {
    const bool has_frozen = process_id != kNoProcess && process_id == control.freezing_process;
    return has_frozen ? _kro_net_ctl_unfreeze_libnetctl(control) : 0;
  });
}
