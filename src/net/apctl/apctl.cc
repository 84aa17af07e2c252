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
  return TheApctl::With({}, [=](KroNetApctlContext& context) {
    KroNetApctlStartConf conf;
    const int32_t checked = _kro_net_apctl_get_setting(&conf);
    return context._kro_net_apctl_start_req(conf, checked, retry_mode);
  });
}

}  // namespace

int32_t kroNetApctlInitHul(uint32_t stack_size, int32_t priority) {
  return TheApctl::Init([=](KroNetApctlContext& context) {
    return context.Launch("KroNetApctl", stack_size, priority);
  });
}

int32_t kroNetApctlTermHul() { return TheApctl::Term(); }

int32_t kroNetApctlRegisterCallbackHul(KroNetApctlCallback callback, void* argument, int32_t* id) {
  return TheApctl::With({id}, [=](KroNetApctlContext& context) {
    if (callback == nullptr) return KRO_NET_APCTL_ERROR_NULL;
    return context.callbacks().Add(callback, argument, id) ? 0 : KRO_NET_APCTL_ERROR_CALLBACKS_FULL;
  });
}

int32_t kroNetApctlUnregisterCallbackHul(int32_t id) {
  return TheApctl::With({}, [=](KroNetApctlContext& context) {
    return context.callbacks().Remove(id) ? 0 : KRO_NET_APCTL_ERROR_CALLBACK_ID;
  });
}

int32_t kroNetApctlStartHul() { return StartAsInRegistry(/*retry_mode=*/false); }

int32_t kroNetApctlStartWithRetryHul() { return StartAsInRegistry(/*retry_mode=*/true); }

int32_t kroNetApctlStartConfHul(const KroNetApctlStartConf* conf) {
  return TheApctl::With({conf}, [=](KroNetApctlContext& context) {
    const int32_t checked = _kro_net_apctl_check_ssid_and_wifi_security(*conf);
    return context._kro_net_apctl_start_req(*conf, checked, /*retry_mode=*/false);
  });
}

int32_t kroNetApctlStopHul() {
  return TheApctl::With({}, [](KroNetApctlContext& context) {
    context.RequestStop();
    return 0;
  });
}

int32_t kroNetApctlRestartHul() {
  return TheApctl::With({}, [](KroNetApctlContext& context) {
    context.Post(net::kRestartRequest);
    return 0;
  });
}

int32_t kroNetApctlGetStateHul(int32_t* state) {
  return TheApctl::With({state}, [=](KroNetApctlContext& context) {
    *state = context.state();
    return 0;
  });
}

int32_t kroNetApctlGetInfoHul(KroNetApctlInfo* info) {
  return TheApctl::With({info}, [=](KroNetApctlContext& context) {
    return context._kro_net_apctl_get_info_80211(info);
  });
}

int32_t kroNetApctlCheckIpAddrConflictHul(const KroNetInAddr* address, const KroNetInAddr* netmask,
                                          uint8_t* conflict) {
  return TheApctl::With({address, netmask, conflict}, [=](KroNetApctlContext&) {
    *conflict = _kro_net_apctl_check_ip_addr_conflict(*address, *netmask);
    return 0;
  });
}
